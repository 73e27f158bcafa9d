import { isUuid } from '@zenqo/contracts/fields.ts'
import { createObservable } from '@zenqo/contracts/observable.ts'
import { useSyncExternalStore } from 'react'
import { storedText } from '../../window/stored-text.ts'

// The one mailbox, if any, to which the inbox is narrowed. Other windows see a change only after a reload.

const stored = storedText('localStorage', 'zenqo.inbox.account')
const normalize = (value: string | null) => (isUuid(value) ? value.toLowerCase() : null)
const accountScope = createObservable(normalize(stored.read()))

export const getAccountScope = accountScope.getState

export function setAccountScope(connectionId: string | null): void {
  const next = normalize(connectionId)
  if (next === getAccountScope()) return
  stored.write(next)
  accountScope.setState(next)
}

export const useAccountScope = () => useSyncExternalStore(accountScope.subscribe, getAccountScope)

/** A condition to append to a WHERE clause. Only a value of UUID form ever enters the text. */
export function accountScopeSql(alias: string, connectionId: string | null): string {
  const id = normalize(connectionId)
  return id ? ` AND ${alias}.connection_id = '${id}'::uuid` : ''
}
