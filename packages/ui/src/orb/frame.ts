import type { Tint } from './tint.ts'

/** One dot, in pixels of the orb's square. */
export interface Dot {
  readonly x: number
  readonly y: number
  readonly radius: number
  /** Opacity, 0 to 1. */
  readonly ink: number
}

/** The picture of one instant. */
export type Frame = readonly Dot[]

const LIGHT_INK: Tint = { r: 255, g: 255, b: 255 }
const DARK_INK: Tint = { r: 24, g: 24, b: 27 }

/** Paints a frame over what the context holds, as strongly as its global alpha says. */
export function paintFrame(context: CanvasRenderingContext2D, frame: Frame, dark: boolean, tint?: Tint): void {
  const { r, g, b } = tint ?? (dark ? LIGHT_INK : DARK_INK)
  const alpha = context.globalAlpha
  context.fillStyle = `rgb(${r} ${g} ${b})`
  for (const dot of frame) {
    context.globalAlpha = alpha * dot.ink
    context.beginPath()
    context.arc(dot.x, dot.y, dot.radius, 0, 2 * Math.PI)
    context.fill()
  }
  context.globalAlpha = alpha
}
