/** The numbers that shape a figure. Radii are in pixels of an orb that is 300 px wide. */
export interface OrbOptions {
  /** Rings of dots from pole to pole, and the dots of the widest one. */
  readonly latRings: number
  readonly lonDensity: number
  /** Rings around the middle. */
  readonly rings: number
  /** Rows of dots, and the dots of a row or a strand. */
  readonly lanes: number
  readonly segs: number
  readonly orbitN: number
  /** Dots that trail behind a moving one. */
  readonly ghostN: number
  readonly nodeN: number
  readonly strandN: number
  /** Signals under way between nodes. */
  readonly signals: number
  /** Dots of an outline. */
  readonly iconD: number
  readonly dotR: number
  readonly nodeR: number
  /** How far a beam brightens what it passes, 0 to 1. */
  readonly beam: number
  /** How far rings bend out of their round, and swell as a whole, as a share of their radius. */
  readonly wave: number
  readonly swell: number
}

/** Counts that span a surface together: a factor is shared between the two. */
export const COUNT_PAIRS = [
  ['latRings', 'lonDensity'],
  ['rings', 'lonDensity'],
  ['lanes', 'segs'],
] as const
export const COUNT_KEYS = ['orbitN', 'ghostN', 'nodeN', 'strandN', 'signals'] as const
export const ICON_DENSITY_KEYS = ['iconD'] as const
const RADIUS_KEYS = ['dotR', 'nodeR'] as const

const PAIRED_KEYS = [...new Set(COUNT_PAIRS.flat())]

/** The options with `factor` times as many elements. */
export function scaleCounts(options: OrbOptions, factor: number): OrbOptions {
  const scaled = (keys: readonly (keyof OrbOptions)[], by: number) =>
    keys.map(key => [key, Math.max(1, Math.round(options[key] * by))])
  return {
    ...options,
    ...Object.fromEntries([
      ...scaled(PAIRED_KEYS, Math.sqrt(factor)),
      ...scaled([...COUNT_KEYS, ...ICON_DENSITY_KEYS], factor),
    ]),
  }
}

/** The options with elements `factor` times as large. */
export const scaleRadii = (options: OrbOptions, factor: number): OrbOptions => ({
  ...options,
  ...Object.fromEntries(RADIUS_KEYS.map(key => [key, options[key] * factor])),
})

/** By how much a radius of the 300 px orb shrinks in one of `size` px; a power below 1 keeps small orbs legible. */
export const radiusScale = (size: number, power: number): number => (size / 300) ** power
