import { parseJson } from '@zenqo/contracts/json.ts'
import { hasDanglingRowReference } from './rows.ts'
import { matchAt, readJsStringLiteral } from './string-literal.ts'

// An HTML page carries its flight in scripts: one assigns an array of chunks, and later ones push onto it.

/** A page whose pushed chunks refer to rows that never arrived. */
export const INCOMPLETE_FLIGHT = Symbol('incomplete flight')
export const COMO_BARE_NAME = '__como_rehydration__'
export const COMO_REHYDRATION_KEY = `window.${COMO_BARE_NAME}`
export const MAX_COMO_PUSH_CHUNKS = 8192

const PUSH_CALL = `${COMO_REHYDRATION_KEY}.push(`
const SCRIPT_START = { pattern: /<script\b[^>]*>\s*$/i, window: 512 }
const SCRIPT_END = { pattern: /^\s*;?\s*<\/script\s*>/i, window: 63 }
const WHITE_SPACE = /\s*/y

export function readComoFlight(page: string): string | typeof INCOMPLETE_FLIGHT | null {
  const keyAt = page.indexOf(COMO_REHYDRATION_KEY)
  if (keyAt === -1) return null
  const equalsAt = skipWhiteSpace(page, keyAt + COMO_REHYDRATION_KEY.length)
  const arrayStart = page[equalsAt] === '=' ? page.indexOf('[', equalsAt) : -1
  const arrayEnd = arrayStart === -1 ? null : findArrayEnd(page, arrayStart)
  if (arrayEnd === null) return null

  const initial = parseJson(page.slice(arrayStart, arrayEnd))
  const pushed = comoPushedChunks(page, arrayEnd)
  if (!Array.isArray(initial) || !pushed) return null
  const flight = [...initial.filter(chunk => typeof chunk === 'string'), ...pushed].join('')
  return pushed.length > 0 && hasDanglingRowReference(flight) ? INCOMPLETE_FLIGHT : flight
}

/**
 * Null unless every push is a script element of its own and the array is mentioned nowhere else. Profile text is part
 * of the page, and could otherwise forge a chunk.
 */
export function comoPushedChunks(page: string, from: number): string[] | null {
  const chunks: string[] = []
  for (let callAt = page.indexOf(PUSH_CALL, from); callAt !== -1;) {
    const chunk = chunks.length < MAX_COMO_PUSH_CHUNKS ? readPushCall(page, callAt) : null
    if (!chunk) return null
    chunks.push(chunk.value)
    callAt = page.indexOf(PUSH_CALL, chunk.end)
  }
  const mentions = page.split(COMO_BARE_NAME).length - 1
  return mentions === chunks.length + 1 ? chunks : null
}

function readPushCall(page: string, callAt: number): { value: string; end: number } | null {
  if (!SCRIPT_START.pattern.test(page.slice(Math.max(0, callAt - SCRIPT_START.window), callAt))) return null
  const literalAt = skipWhiteSpace(page, callAt + PUSH_CALL.length)
  const literal = readJsStringLiteral(page, literalAt)
  if (!literal || /<\/script/i.test(page.slice(literalAt, literal.end))) return null
  const closingAt = skipWhiteSpace(page, literal.end)
  const end = closingAt + 1
  const isClosed = page[closingAt] === ')' && SCRIPT_END.pattern.test(page.slice(end, end + SCRIPT_END.window))
  return isClosed ? { value: literal.value, end } : null
}

/** The position after the bracket that closes the JSON array at `start`. */
function findArrayEnd(page: string, start: number): number | null {
  let depth = 0
  let isInString = false
  for (let index = start; index < page.length; index++) {
    const character = page[index]
    if (character === '"') isInString = !isInString
    else if (isInString) index += character === '\\' ? 1 : 0
    else if (character === '[') depth += 1
    else if (character === ']') {
      depth -= 1
      if (depth === 0) return index + 1
    }
  }
  return null
}

const skipWhiteSpace = (page: string, from: number) => from + (matchAt(WHITE_SPACE, page, from)?.[0].length ?? 0)
