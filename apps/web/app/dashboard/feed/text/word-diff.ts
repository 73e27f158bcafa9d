/** An inline diff is readable only when at least a third of the new words are kept. */
const FEED_WORD_DIFF_MINIMUM_KEPT_SHARE_DIVISOR = 3

export type Tone = 'removed' | 'kept' | 'added'

export interface WordPiece {
  word: string
  mark: Tone
}

const wordsOf = (text: string) => text.split(/\p{White_Space}+/u).filter(Boolean)
const keyOf = (word: string) =>
  word
    .normalize('NFD')
    .replace(/\p{Mn}/gu, '')
    .toLowerCase()
const marked = (words: string[], mark: Tone) => words.map(word => ({ word, mark }))

/** Compares by longest common subsequence, ignoring case and accents. `fallback`: the texts share too little. */
export function compareFeedWords(previous: string, current: string): { pieces: WordPiece[]; fallback: boolean } {
  const [before, after] = [wordsOf(previous), wordsOf(current)]
  const rest = (i: number, j: number) => [...marked(before.slice(i), 'removed'), ...marked(after.slice(j), 'added')]
  if (before.length === 0 || after.length === 0) return { pieces: rest(0, 0), fallback: false }

  const [beforeKeys, afterKeys] = [before.map(keyOf), after.map(keyOf)]
  const table = before.map(() => new Uint32Array(after.length))
  const common = (i: number, j: number) => table[i]?.[j] ?? 0
  for (let i = before.length - 1; i >= 0; i--) {
    for (let j = after.length - 1; j >= 0; j--) {
      table[i]![j] =
        beforeKeys[i] === afterKeys[j] ? common(i + 1, j + 1) + 1 : Math.max(common(i + 1, j), common(i, j + 1))
    }
  }
  if (common(0, 0) * FEED_WORD_DIFF_MINIMUM_KEPT_SHARE_DIVISOR < after.length)
    return { pieces: rest(0, 0), fallback: true }

  const pieces: WordPiece[] = []
  let [i, j] = [0, 0]
  while (i < before.length && j < after.length) {
    if (beforeKeys[i] === afterKeys[j]) {
      pieces.push({ word: after[j++]!, mark: 'kept' })
      i++
    } else if (common(i + 1, j) >= common(i, j + 1)) pieces.push({ word: before[i++]!, mark: 'removed' })
    else pieces.push({ word: after[j++]!, mark: 'added' })
  }
  return { pieces: [...pieces, ...rest(i, j)], fallback: false }
}
