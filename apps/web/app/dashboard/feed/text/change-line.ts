import type { ChangeDescription } from '../signal-describers.ts'
import { compareFeedWords, type Tone, type WordPiece } from './word-diff.ts'

type Words = { kind: 'words'; text: string; tone: Tone }
export type Run = Words | { kind: 'arrow' }

const words = (text: string, tone: Tone): Words => ({ kind: 'words', text, tone })

/** How a change is shown, and what a screen reader says instead. */
export function changeLine(kind: string, diff: ChangeDescription): { runs: Run[]; spoken: string | null } {
  const [previous, current] = [diff.previous?.trim() ?? '', diff.current.trim()]
  if (!previous) return { runs: [words(current, 'kept')], spoken: null }
  if (!current) return { runs: [words(previous, 'removed')], spoken: null }
  const spoken = `${current}, was ${previous}`
  const compared = kind === 'headline_change' ? compareFeedWords(previous, current) : null
  if (compared && !compared.fallback) return { runs: mergePieces(compared.pieces), spoken }
  return { runs: [words(previous, 'removed'), { kind: 'arrow' }, words(current, 'kept')], spoken }
}

function mergePieces(pieces: readonly WordPiece[]): Words[] {
  const runs: Words[] = []
  for (const { word, mark } of pieces) {
    const last = runs.at(-1)
    if (last?.tone === mark) last.text += ` ${word}`
    else runs.push(words(word, mark))
  }
  return runs
}
