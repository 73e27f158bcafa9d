import { createServerClock } from '@zenqo/contracts/server-clock.ts'
import { live } from '@zenqo/local-db/engine/live/live-extension.ts'
import { createPersistentEngine } from '@zenqo/local-db/engine/storage/persistent-engine.ts'
import { createTestMirror } from '@zenqo/local-db/replication/testing/create-test-mirror.ts'
import type { LocalDbValue } from '@zenqo/local-db/window/local-db-value.ts'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { onTestFinished } from 'vitest'
import { DashboardScopeContext } from '../dashboard-scope.ts'
import { MirrorContext } from '../local-db-provider/use-local-db.ts'

const NOBODY: readonly never[] = []

/** A dashboard over a new local database in memory, whose lease the test holds. */
export async function openTestPage() {
  const mirror = await createTestMirror(await createPersistentEngine({ extensions: { live } }))
  const { userId, workspaceId } = mirror.db.admission.admission
  const scope = { userId, workspaceId, serverClock: createServerClock() }
  const listeners = new Set<() => void>()
  let value: LocalDbValue = { status: 'open', db: mirror.db, error: null, isCold: true }
  const context = {
    getValue: () => value,
    getConnections: () => NOBODY,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }

  return {
    ...mirror,
    userId,
    workspaceId,

    /** Admits the window for another while. */
    renew() {
      const verifiedAt = mirror.time.now()
      mirror.db.admission.renew({ ...mirror.db.admission.admission, verifiedAt, expiresAt: verifiedAt + 30_000 })
      value = { ...value }
      for (const listener of listeners) listener()
    },

    /** Evaluates a hook as a view does, until the test is finished. */
    use<Props, Result>(hook: (props: Props) => Result, props: Props) {
      const host = document.createElement('div')
      const root = createRoot(host)
      onTestFinished(() => root.unmount())
      const results: Result[] = []
      function View({ given }: { given: Props }) {
        results.push(hook(given))
        return null
      }
      function show(given: Props) {
        flushSync(() =>
          root.render(
            <DashboardScopeContext value={scope}>
              <MirrorContext value={context}>
                <View given={given} />
              </MirrorContext>
            </DashboardScopeContext>,
          ),
        )
      }
      show(props)
      return {
        show,
        /** Of every evaluation. */
        results,
        get result() {
          return results.at(-1)!
        },
      }
    },
  }
}
