/** The letters of a word follow each other faster than this. */
export const WORD_MS = 250
/** A letter that can be one of them. Who moves through a list is as fast. */
export const GOES_ON = /^(?![jkx])\p{L}$/u
