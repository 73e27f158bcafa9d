import type { Frame } from './frame.ts'
import { globe } from './figures/globe.ts'
import { lines } from './figures/lines.ts'
import { network } from './figures/network.ts'
import { orbits } from './figures/orbits.ts'
import { outline } from './figures/outline.ts'
import { ripples } from './figures/ripples.ts'
import { strands } from './figures/strands.ts'
import { scaleCounts, scaleRadii, type OrbOptions } from './options.ts'
import type { OrbState } from './orb-state.ts'

type OrbMode = 'globe' | 'beam' | 'orbits' | 'voice' | 'network' | 'strands' | 'lines' | 'breath' | 'outline'

/** The sizes in pixels that every figure is tuned for. */
export type OrbSize = 20 | 32 | 64

/** The picture of one instant; the same arguments always give the same one. */
export type FrameGenerator = (size: number, seconds: number, options: OrbOptions) => Frame

interface ResolvedPreset {
  readonly mode: OrbMode
  readonly speed: number
  readonly opts: OrbOptions
}

interface Preset {
  /** Factors on the counts and the radii of the mode's profile. */
  readonly count: number
  readonly size: number
  readonly speed: number
  readonly extra?: Partial<OrbOptions>
}

export const STATE_TO_MODE: Record<OrbState, OrbMode> = {
  working: 'globe',
  searching: 'beam',
  solving: 'orbits',
  listening: 'voice',
  connecting: 'network',
  weaving: 'strands',
  composing: 'lines',
  breathing: 'breath',
  shaping: 'outline',
}

export const MODE_FRAMES: Record<OrbMode, FrameGenerator> = {
  globe,
  beam: globe,
  orbits,
  voice: ripples,
  network,
  strands,
  lines,
  breath: ripples,
  outline,
}

const PROFILE: OrbOptions = {
  latRings: 9,
  lonDensity: 18,
  rings: 4,
  lanes: 6,
  segs: 14,
  orbitN: 5,
  ghostN: 12,
  nodeN: 14,
  strandN: 4,
  signals: 6,
  iconD: 30,
  dotR: 5,
  nodeR: 6,
  beam: 0,
  wave: 0,
  swell: 0,
}

export const BASE_PROFILES: Record<OrbMode, OrbOptions> = {
  globe: PROFILE,
  beam: { ...PROFILE, beam: 1 },
  orbits: { ...PROFILE, dotR: 8 },
  voice: { ...PROFILE, lonDensity: 26, wave: 0.14, swell: 0.06 },
  network: { ...PROFILE, dotR: 5, nodeR: 8 },
  strands: { ...PROFILE, dotR: 6 },
  lines: { ...PROFILE, dotR: 6 },
  breath: { ...PROFILE, lonDensity: 24, swell: 0.16 },
  outline: PROFILE,
}

/** Small orbs show fewer and larger dots; where that would take a figure apart, `small` says what they keep. */
const bySize = (speed: number, small: Partial<OrbOptions> = {}): Record<OrbSize, Preset> => ({
  20: { count: 0.3, size: 1.25, speed, extra: small },
  32: { count: 0.55, size: 1.1, speed, extra: small },
  64: { count: 1, size: 1, speed },
})

export const PRESETS: Record<OrbMode, Record<OrbSize, Preset>> = {
  globe: bySize(1),
  beam: bySize(1),
  orbits: bySize(1, { orbitN: 3, ghostN: 9 }),
  voice: bySize(1.1),
  network: bySize(1, { nodeN: 9, signals: 4, ghostN: 6 }),
  strands: bySize(1, { strandN: 3, segs: 8 }),
  lines: bySize(1),
  breath: bySize(0.8),
  outline: bySize(1),
}

const resolved = new Map<string, ResolvedPreset>()

export function resolvePreset(state: OrbState, size: OrbSize): ResolvedPreset {
  const key = `${state}-${size}`
  const known = resolved.get(key)
  if (known) return known

  const mode = STATE_TO_MODE[state]
  const { count, size: radius, speed, extra } = PRESETS[mode][size]
  const opts = { ...scaleRadii(scaleCounts(BASE_PROFILES[mode], count), radius), ...extra }
  const preset = { mode, speed, opts }
  resolved.set(key, preset)
  return preset
}
