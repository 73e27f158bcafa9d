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

/** The same plain data with all texts in it storable. Dates and the like stay as they are. */
export function toStorableData(value: unknown): unknown {
  if (typeof value === 'string') return isStorableText(value) ? value : toStorableText(value, value.length)
  if (Array.isArray(value)) return value.map(toStorableData)
  if (Object.prototype.toString.call(value) !== '[object Object]') return value
  return Object.fromEntries(Object.entries(Object(value)).map(([key, content]) => [key, toStorableData(content)]))
}

/** Storable text of `min` to `max` UTF-16 code units. */
export const text = (max: number, min = 0) => boundedText(min, max).refine(isStorableText, 'Text is not storable')
