import type { PointerSprite } from './pointer-sprite.ts'

/** How an element pulls at the pointer. Lengths are in pixels. */
export interface GravityOptions {
  /** How far from the element's rim the pull acts. Default: 160. */
  readonly reach: number
  /** Length of the trail at full pull. Default: 11. */
  readonly strength: number
  /** How far the pointer's far end bends at full pull. Default: 19. */
  readonly deform: number
  /** How the bend grows from the hotspot along the pointer, as an exponent. Default: 1.95. */
  readonly taper: number
  /** Exponent of the pull before it drives trail and bend. Default: 2.8. */
  readonly curve: number
  /** Length of the trail's soft edge. Default: 24. */
  readonly falloff: number
  /** Slows how trail and bend follow the pull, 0 to 1. Default: 0.3. */
  readonly smoothing: number
  /** Slows how the pull moves over to another element, 0 to 1. Default: 0.6. */
  readonly handover: number
  /** More trail and bend when the pull acts against the pointer's own direction. Default: 1.2. */
  readonly squash: number
  /** Blur of the trail's far end. Default: 1. */
  readonly blur: number
  /** How long the pull takes to fade in and out, in milliseconds. Default: 180. */
  readonly fadeMs: number
}

export const GRAVITY_DEFAULTS: GravityOptions = {
  reach: 160,
  strength: 11,
  deform: 19,
  taper: 1.95,
  curve: 2.8,
  falloff: 24,
  smoothing: 0.3,
  handover: 0.6,
  squash: 1.2,
  blur: 1,
  fadeMs: 180,
}

const RANGES: Record<keyof GravityOptions, readonly [min: number, max: number]> = {
  reach: [1, Infinity],
  strength: [0, 64],
  deform: [0, 32],
  taper: [1, 4],
  curve: [1, 4],
  falloff: [2, 200],
  smoothing: [0, 1],
  handover: [0, 1],
  squash: [0, 3],
  blur: [0, 24],
  fadeMs: [1, Infinity],
}

/** What a caller may ask for: all defaults, or some values of its own, and with them the page's pointer picture. */
export type GravityRequest = true | (Partial<GravityOptions> & { readonly sprite?: PointerSprite | undefined })

export function gravityOptions(request: GravityRequest): GravityOptions {
  const asked = { ...GRAVITY_DEFAULTS, ...(request === true ? {} : request) }
  const clamped = Object.entries(RANGES).map(([name, [min, max]]) => [
    name,
    Math.min(max, Math.max(min, asked[name as keyof GravityOptions])),
  ])
  return Object.fromEntries(clamped) as unknown as GravityOptions
}
