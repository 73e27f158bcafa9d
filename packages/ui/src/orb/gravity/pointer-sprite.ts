/** The picture that is drawn in place of the system's pointer. Lengths are in CSS pixels. */
export interface PointerSprite {
  readonly src: string
  readonly width: number
  readonly height: number
  /** The point of the picture that lies on the pointer's position. */
  readonly hotX: number
  readonly hotY: number
}

/** A sprite with its loaded picture, and the display's scale when it was set. */
export interface LoadedSprite {
  readonly sprite: PointerSprite
  readonly picture: HTMLImageElement
}

export const displayScale = (): number => globalThis.devicePixelRatio || 1

/** The sprite's pixels at a display scale. */
export function readSprite({ sprite, picture }: LoadedSprite, scale: number): ImageData | null {
  const canvas = document.createElement('canvas')
  canvas.width = Math.ceil(sprite.width * scale)
  canvas.height = Math.ceil(sprite.height * scale)
  const context = canvas.getContext('2d', { willReadFrequently: true })
  context?.drawImage(picture, 0, 0, sprite.width * scale, sprite.height * scale)
  return context?.getImageData(0, 0, canvas.width, canvas.height) ?? null
}
