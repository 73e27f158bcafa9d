import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { ChangeLog } from '../database/change-log.ts'
import { changeMessage } from './messages.ts'
import { isAfter, type Position } from './position.ts'

const MAX_CHANGES = 5000

export interface ReadChanges {
  messages: object[]
  /** Behind the last of them. */
  position: Position
  /** Nothing is left. */
  isUpToDate: boolean
}

/** What an account sees of a table's changes after a position, as much as one answer takes. */
export function readChanges(
  log: ChangeLog,
  table: string,
  columns: readonly string[],
  account: AccountScope,
  position: Position,
): ReadChanges {
  const all = log.changesOf(table)
  const first = all.findLastIndex(change => !isAfter(change, position)) + 1
  const changes = all.slice(first, first + MAX_CHANGES)
  const messages = changes.map(change => changeMessage(change, columns, account)).filter(message => message !== null)
  const isUpToDate = changes.length < MAX_CHANGES
  // What concerns nobody here moves nobody: a client would have to note the new position.
  const end = isUpToDate && messages.length === 0 ? position : (changes.at(-1) ?? position)
  return { messages, position: end, isUpToDate }
}
