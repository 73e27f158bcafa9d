import type { RowChange } from './captured-changes.ts'

export interface LoggedChange extends RowChange {
  /** Of its transaction. */
  number: number
  /** Its place among the changes of that transaction to this table. */
  index: number
}

export interface ChangeLog {
  /** The number that the next transaction gets. */
  readonly nextNumber: number
  append(changes: readonly RowChange[]): void
  /** The table's changes, oldest first. */
  changesOf(table: string): readonly LoggedChange[]
  /** Resolves with the table's next change, or when the signal aborts. */
  waitForChange(table: string, signal: AbortSignal): Promise<void>
}

/** All that has changed since this server started. One counter numbers transactions and tells how far a reader is. */
export function createChangeLog(): ChangeLog {
  const changes = new Map<string, LoggedChange[]>()
  const waiting = new Map<string, Set<() => void>>()
  let nextNumber = 1
  return {
    get nextNumber() {
      return nextNumber
    },
    append(appended) {
      const number = nextNumber++
      const indexes = new Map<string, number>()
      for (const change of appended) {
        const index = indexes.get(change.table) ?? 0
        indexes.set(change.table, index + 1)
        const ofTable = changes.get(change.table) ?? []
        changes.set(change.table, ofTable)
        ofTable.push({ ...change, number, index })
      }
      for (const table of indexes.keys()) {
        for (const wake of waiting.get(table) ?? []) wake()
        waiting.delete(table)
      }
    },
    changesOf: table => changes.get(table) ?? [],
    waitForChange(table, signal) {
      return new Promise(resolve => {
        if (signal.aborted) return resolve()
        const ofTable = waiting.get(table) ?? new Set()
        waiting.set(table, ofTable)
        function wake() {
          signal.removeEventListener('abort', wake)
          ofTable.delete(wake)
          resolve()
        }
        ofTable.add(wake)
        signal.addEventListener('abort', wake)
      })
    },
  }
}
