import { VOICE_PEAK_COUNT } from '../../chat-session/voice-uploads.ts'

const SILENCE_RMS = 0.004
const QUIETEST_DB = -50
const LOUDEST_DB = -6

export const clampUnit = (value: number) => Math.min(Math.max(value, 0), 1)

/** The loudness from 0 to 1 of unsigned 8-bit samples, in which 128 is silence. */
export function levelOfSamples(samples: Uint8Array): number {
  const squares = samples.reduce((sum, sample) => sum + ((sample - 128) / 128) ** 2, 0)
  const rms = Math.sqrt(squares / (samples.length || 1))
  return rms < SILENCE_RMS ? 0 : clampUnit((20 * Math.log10(rms) - QUIETEST_DB) / (LOUDEST_DB - QUIETEST_DB))
}

/** A waveform of `count` values from 0 to 100: the loudest level of each stretch. */
export const peaksOf = (levels: readonly number[], count = VOICE_PEAK_COUNT): number[] =>
  Array.from({ length: count }, (_, index) => {
    const from = Math.floor((index * levels.length) / count)
    const to = Math.max(from + 1, Math.floor(((index + 1) * levels.length) / count))
    return Math.round(clampUnit(Math.max(0, ...levels.slice(from, to))) * 100)
  })

export function formatVoiceTime(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000))
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}
