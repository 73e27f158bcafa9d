// LinkedIn's line under a search result: "Ada, Grace and 12 other mutual connections".

export const MAX_NAME_GAP = 8

const LEADING_GAP = /^\s*$/
const SEPARATOR = /^\s*(?:,|&|and|,\s*and|,\s*&)\s*$/i
const ENDING =
  /^\s*(?:is a mutual connection|are mutual connections|,?\s*(?:and|&)\s*\d[\d,]*\s+others?\s+(?:are\s+)?mutual connections?)$/i
const NAME_SUFFIX = /^(?:[A-Z]{2,6}|(?:[A-Za-z]{1,4}\.){1,3}|PhD|MSc|BSc|DPhil|Esq|Jr|Sr)$/
const OTHERS_AFTER_NAMES = /(?:\band|&)\s*(\d[\d,]*)\s+others?\b/i
const OTHERS_ALONE = /^(\d[\d,]*)\s+others?\s+mutual connections?$/i

export const isNameCandidate = (text: string) =>
  text !== '' && !/mutual connection/i.test(text) && !/^\d[\d,]*\s+others?$/i.test(text)

/** True when the whole line is built from exactly these names, in this order. */
export function readsAsMutualCopy(text: string, names: readonly string[]): boolean {
  let rest = text
  for (const [position, name] of names.entries()) {
    const offset = findName(rest, name, position === 0 ? LEADING_GAP : SEPARATOR)
    if (offset === null) return false
    rest = rest.slice(offset + name.length)
  }
  return ENDING.test(rest)
}

function findName(text: string, name: string, gap: RegExp): number | null {
  for (let offset = 0; offset <= MAX_NAME_GAP; offset++) {
    const matches = text.slice(offset, offset + name.length).toLowerCase() === name.toLowerCase()
    if (matches && gap.test(text.slice(0, offset))) return offset
  }
  return null
}

/** "Ada, Grace" may be two people; "Ada, PhD" is one. */
export function mayHoldSeveralPeople(name: string): boolean {
  const suffixes = name.split(',').slice(1)
  return /(?:^|\s)(?:&|and)(?:\s|$)/i.test(name) || suffixes.some(suffix => !NAME_SUFFIX.test(suffix.trim()))
}

export function othersCountFromMutualCopy(text: string): number | null {
  return countOf((OTHERS_AFTER_NAMES.exec(text) ?? OTHERS_ALONE.exec(text.trim()))?.[1])
}

/** Reads a count with thousands separators. */
export function countOf(text: string | undefined): number | null {
  const count = text ? Number(text.replaceAll(',', '')) : NaN
  return Number.isSafeInteger(count) && count >= 0 ? count : null
}
