// A word starts with a letter or digit of any script. Apostrophes, dots and hyphens belong to it.
const WORD = /[\p{L}\p{N}][\p{L}\p{M}\p{N}'’.-]*/gu

/** Of the first two words, as on portraits; `of` "first and last" takes the last word for the second one. */
export function personInitials(name: string, of: 'first two' | 'first and last' = 'first two'): string {
  const words = name.match(WORD) ?? []
  const second = of === 'first two' ? words[1] : words.slice(1).at(-1)
  return [words[0], second].map(word => firstCharacter(word).toLocaleUpperCase()).join('')
}

const firstCharacter = (word = '') => String.fromCodePoint(...[word.codePointAt(0) ?? []].flat())
