import { isCredentialField } from './credential-names.ts'
import { REDACTION_REPLACEMENT, redactCredentialText } from './redact-text.ts'

const MAXIMUM_DEPTH = 16
const UNSAFE_KEYS = new Set(['__proto__', 'constructor', 'prototype', 'hasOwnProperty'])

/** A copy of the value without credentials. `seen` holds the objects on the way down to it. */
export function redactCredentialFields(value: unknown, seen: ReadonlySet<object> = new Set()): unknown {
  if (typeof value === 'string') return redactCredentialText(value)
  if (typeof value !== 'object' || value === null || value instanceof Date) return value
  if (seen.has(value)) return '[circular]'
  if (seen.size >= MAXIMUM_DEPTH) return '[depth limit]'
  const path = new Set(seen).add(value)
  if (Array.isArray(value)) return value.map(element => redactCredentialFields(element, path))
  const entries = readEntries(value)
  if (entries === null) return '[unreadable]'
  return Object.fromEntries(
    entries
      .filter(([key]) => !UNSAFE_KEYS.has(key))
      .map(([key, inner]) => [
        key,
        isCredentialField(key, inner) ? REDACTION_REPLACEMENT : redactCredentialFields(inner, path),
      ]),
  )
}

function readEntries(value: object): [string, unknown][] | null {
  try {
    if (!(value instanceof Error)) return Object.entries(value)
    const { name, message, stack, cause, ...others } = value
    return Object.entries({
      name,
      message,
      ...(stack !== undefined && { stack }),
      ...others,
      ...(cause !== undefined && { cause }),
    })
  } catch {
    return null
  }
}
