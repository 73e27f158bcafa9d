import { boundedText } from './fields.ts'

const LONE_SURROGATE = /\p{Surrogate}/gu

/** True for text that a database keeps as it is: it has no NUL and no half of a surrogate pair. */
export function isStorableText(value: string): boolean {
  return !value.includes('\0') && value.search(LONE_SURROGATE) === -1
}

/** The text without what cannot be stored, cut to at most `max` UTF-16 code units. */
export function toStorableText(value: string, max: number): string {
  const kept = value.replaceAll('\0', '')
  const cutsPair = kept.length > max && /[\uD800-\uDBFF]/.test(kept.charAt(max - 1))
  return kept.slice(0, cutsPair ? max - 1 : max).replace(LONE_SURROGATE, '\uFFFD')
}

/** Storable text of `min` to `max` UTF-16 code units. */
export const text = (max: number, min = 0) => boundedText(min, max).refine(isStorableText, 'Text is not storable')
