import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { useState } from 'react'
import { useDashboardScope } from './dashboard-scope.ts'

const KEY = 'zenqo.unsaved-input.v1'

const keyOf = (scope: AccountScope | null, field: string | null) =>
  scope && field && [KEY, scope.userId, scope.workspaceId, field].join('.')

function readKey(key: string | null) {
  const text = key && localStorage.getItem(key)
  return text ? JSON.parse(text) : null
}

function writeKey(key: string | null, value: unknown) {
  if (!key) return
  try {
    if (value === null) localStorage.removeItem(key)
    else localStorage.setItem(key, JSON.stringify(value))
  } catch (error) {
    console.warn('Typed text is not kept: the storage refused it', error)
  }
}

/** What was typed into a field that is not on screen, and never saved. */
export const readUnsavedInput = <Value>(scope: AccountScope | null, field: string | null): Value | null =>
  readKey(keyOf(scope, field))

export const hasUnsavedInput = (scope: AccountScope | null, field: string): boolean =>
  readUnsavedInput(scope, field) !== null

/** The fields with typed text whose names begin so. */
export function unsavedFields(scope: AccountScope, prefix: string): string[] {
  const start = keyOf(scope, prefix)!
  return Object.keys(localStorage)
    .filter(key => key.startsWith(start))
    .map(key => prefix + key.slice(start.length))
}

export const clearUnsavedInput = (scope: AccountScope | null, field: string | null) =>
  writeKey(keyOf(scope, field), null)

/** Hands a field's text over to another one, unless that has text of its own. Returns whether it did. */
export function moveUnsavedInput(scope: AccountScope | null, from: string, to: string): boolean {
  const value = readUnsavedInput(scope, from)
  if (value === null || hasUnsavedInput(scope, to)) return false
  writeKey(keyOf(scope, to), value)
  clearUnsavedInput(scope, from)
  return true
}

/**
 * State for what the user has typed into a field; null when that is nothing, or was saved or discarded. The value is also
 * kept in the page's storage, which a sign-out clears, and returns with the field after a reload or in the next window.
 * `field` is its name in the workspace; without one nothing is kept. Fields that are on screen together need different
 * names.
 */
export function useUnsavedInput<Value>(field: string | null): [Value | null, (value: Value | null) => void] {
  const key = keyOf(useDashboardScope(), field)
  const [state, setState] = useState((): { key: string | null; value: Value | null } => ({ key, value: readKey(key) }))
  const current = state.key === key ? state : { key, value: readKey(key) }
  if (current !== state) setState(current)
  const change = (value: Value | null) => {
    writeKey(key, value)
    setState({ key, value })
  }
  return [current.value, change]
}
