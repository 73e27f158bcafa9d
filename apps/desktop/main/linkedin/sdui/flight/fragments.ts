import { parseJson } from '@zenqo/contracts/json.ts'

/** Parses JSON that may follow a prefix; undefined when there is none. */
export function tryParseLoose(fragment: string): unknown {
  const text = fragment.trim()
  const whole = parseJson(text)
  if (whole !== undefined) return whole
  const start = text.search(/[[{]/)
  return start > 0 ? parseJson(text.slice(start)) : undefined
}

/** The JSON values of an action's response: the whole body, or else one per `id:value` line. */
export function parseRscFragments(body: string): unknown[] {
  const whole = tryParseLoose(body)
  if (typeof whole === 'object' && whole !== null) return [whole]
  return body
    .split(/\r?\n/)
    .map(line => tryParseLoose(line.slice(line.indexOf(':') + 1)))
    .filter(value => value !== undefined)
}
