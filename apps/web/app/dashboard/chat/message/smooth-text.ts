export const SMOOTH_TEXT = {
  /** The words that are still hidden appear within this time after new text arrives. */
  drainMs: 400,
  /** This long after the stream ends, everything is shown. */
  flushMs: 250,
  minWordsPerSecond: 30,
  maxWordsPerFrame: 12,
}

interface SmoothText {
  /** How many characters are revealed. */
  shown: number
  /** The fraction of a word that earlier frames owe. */
  carry: number
  /** Since the stream ended; null while it streams. */
  endedMs: number | null
  /** The target's length at the previous step. */
  seen: number
  /** What is left of the drain time. */
  dueMs: number
}

export const settledAt = (length: number, endedMs: number | null = null): SmoothText => ({
  shown: length,
  carry: 0,
  endedMs,
  seen: length,
  dueMs: 0,
})

export const SMOOTH_TEXT_START = settledAt(0)

const wordEnds = (text: string, from: number) =>
  Array.from(text.slice(from).matchAll(/\S+/g), word => from + word.index + word[0].length)

/** Advances the reveal by one frame of `dtMs`, so that bursts of streamed text read as a steady flow. */
export function stepSmoothText(state: SmoothText, target: string, streaming: boolean, dtMs: number): SmoothText {
  const { drainMs, flushMs, minWordsPerSecond, maxWordsPerFrame } = SMOOTH_TEXT
  if (state.shown > target.length) return settledAt(target.length)
  if (state.shown === target.length) return settledAt(state.shown, streaming ? null : state.endedMs)

  const endedMs = streaming ? null : (state.endedMs ?? 0) + dtMs
  if (endedMs !== null && endedMs >= flushMs) return settledAt(target.length, endedMs)

  const ends = wordEnds(target, state.shown)
  const leftMs = target.length > state.seen ? drainMs : state.dueMs
  const horizonMs = endedMs === null ? leftMs : Math.min(leftMs, flushMs - endedMs)
  const wordsPerSecond = Math.max(minWordsPerSecond, (ends.length * 1000) / Math.max(horizonMs, dtMs, 1))
  const due = state.carry + (wordsPerSecond * dtMs) / 1000
  // The epsilon keeps a rounding error from holding back a whole word.
  const words = Math.min(Math.floor(due + 1e-9), maxWordsPerFrame, ends.length)

  const next = { endedMs, seen: target.length, dueMs: Math.max(0, leftMs - dtMs) }
  const end = ends[words - 1]
  if (end === undefined) return { ...next, shown: state.shown, carry: due }
  return { ...next, shown: words === ends.length && !streaming ? target.length : end, carry: Math.min(due - words, 1) }
}
