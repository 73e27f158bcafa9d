const NAME_TOKEN = /[\p{L}\p{M}][\p{L}\p{M}\p{N}'’.-]*/gu
const SCRIPT_FAMILIES = [
  ['latin', /\p{sc=Latin}/u],
  ['cjk', /[\p{sc=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{sc=Hangul}]/u],
  ['cyrillic', /\p{sc=Cyrillic}/u],
  ['arabic', /\p{sc=Arabic}/u],
] as const

/** The one family that all letters of the token belong to. */
export function scriptFamily(token: string) {
  const letters = token.match(/\p{L}/gu)
  return SCRIPT_FAMILIES.find(([, script]) => letters?.every(letter => script.test(letter)))?.[0]
}

/** "Wei Chen" for "Wei Chen 陈伟": a name without its repetition in another script. */
export function alternateScriptPrefix(name: string): string | undefined {
  const tokens = [...name.matchAll(NAME_TOKEN)]
  const families = tokens.map(([token]) => scriptFamily(token))
  const [primary, alternate] = [families[0], families.at(-1)]
  if (!primary || !alternate || alternate === primary) return undefined
  const firstAlternate = tokens[Math.max(2, families.findLastIndex(family => family !== alternate) + 1)]
  return firstAlternate && name.slice(0, firstAlternate.index).trimEnd()
}

/** The ways in which an answer may write a person's name, longest first. */
export function nameCandidates(name: string): string[] {
  const withoutCredentials = name.split(',')[0]?.trimEnd() ?? ''
  const forms = [name, withoutCredentials].flatMap(base => [base, alternateScriptPrefix(base) ?? ''])
  return [...new Set(forms)].filter(Boolean).toSorted((a, b) => b.length - a.length)
}
