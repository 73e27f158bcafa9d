/*
 * Puts a hand-made mirror and scope into the contexts that the hooks read, so a test decides what
 * the local database looks like. `publish` replaces the value and wakes the subscribed views.
 */
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { createServerClock } from '@zenqo/contracts/server-clock.ts'
import type { LocalDbValue } from '@zenqo/local-db/window/local-db-value.ts'
import type { ReactNode } from 'react'
import { DashboardScopeContext } from '../dashboard-scope.ts'
import { MirrorContext } from '../local-db-provider/use-local-db.ts'

/**
 * One array for all calls: `useSyncExternalStore` compares snapshots by identity, and a new array
 * each time would make it render endlessly.
 */
const NOBODY: readonly never[] = []

/** A dashboard whose local database is as the test says. */
export function createTestDashboard(account: AccountScope, value: LocalDbValue) {
  const scope = { ...account, serverClock: createServerClock() }
  const listeners = new Set<() => void>()
  const mirror = {
    getValue: () => value,
    getConnections: () => NOBODY,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
  return {
    Dashboard: ({ children }: { children: ReactNode }) => (
      <DashboardScopeContext value={scope}>
        <MirrorContext value={mirror}>{children}</MirrorContext>
      </DashboardScopeContext>
    ),
    // The value changes before the listeners run, because they read it back through `getValue`.
    // Publishing the same object again renders nothing.
    publish(next: LocalDbValue) {
      value = next
      for (const listener of listeners) listener()
    },
  }
}
