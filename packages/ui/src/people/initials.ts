// A word starts with a letter or digit of any script. Apostrophes, dots and hyphens belong to it.
const WORD = /[\p{L}\p{N}][\p{L}\p{M}\p{N}'’.-]*/gu
const wordsOf = (name: string) => name.match(WORD) ?? []

/** Of the first two words, as on portraits. */
export function personInitials(name: string): string {
  const [first, second] = wordsOf(name)
  return initialsOf(first, second)
}

/** Of the first and the last word, as on mentions; "?" without any. */
export function initialsFromName(name: string): string {
  const [first, ...others] = wordsOf(name)
  return initialsOf(first, others.at(-1)) || '?'
}

const initialsOf = (...words: (string | undefined)[]) =>
  words.map(word => firstCharacter(word).toLocaleUpperCase()).join('')

const firstCharacter = (word = '') => String.fromCodePoint(...[word.codePointAt(0) ?? []].flat())
