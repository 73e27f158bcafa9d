/*
 * Builds a page for testing hooks: an in-memory engine with live queries, a test mirror on it, and
 * a dashboard whose value is already open. `use` renders a hook inside that dashboard and collects
 * what it returns. Each hook gets a root of its own, so several can run side by side over the same
 * database.
 */
import { live } from '@zenqo/local-db/engine/live/live-extension.ts'
import { createPersistentEngine } from '@zenqo/local-db/engine/storage/persistent-engine.ts'
import { createTestMirror } from '@zenqo/local-db/replication/testing/create-test-mirror.ts'
import type { LocalDbValue } from '@zenqo/local-db/window/local-db-value.ts'
import { type ComponentType, Fragment, type ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { onTestFinished } from 'vitest'
import { createTestDashboard } from './create-test-dashboard.tsx'

type Surroundings = ComponentType<{ children: ReactNode }>

/** A dashboard over a new local database in memory, whose lease the test holds. */
export async function openTestPage() {
  const mirror = await createTestMirror(await createPersistentEngine({ extensions: { live } }))
  const { userId, workspaceId } = mirror.db.admission.admission
  const open: LocalDbValue = { status: 'open', db: mirror.db, error: null, isCold: true }
  const { Dashboard, publish } = createTestDashboard({ userId, workspaceId }, open)

  return {
    ...mirror,
    userId,
    workspaceId,
    Dashboard,

    /** Admits the window for another while. */
    renew() {
      // The admission lasts 30 seconds from the mirror's own clock, not the system's. The rest of
      // it is kept, and a copy of the value is published since views ignore an object they already
      // have.
      const verifiedAt = mirror.time.now()
      mirror.db.admission.renew({ ...mirror.db.admission.admission, verifiedAt, expiresAt: verifiedAt + 30_000 })
      publish({ ...open })
    },

    /** Evaluates a hook as a view does, until the test is finished. `Around`: what else the view is in. */
    use<Props, Result>(hook: (props: Props) => Result, props: Props, Around: Surroundings = Fragment) {
      const root = createRoot(document.createElement('div'))
      onTestFinished(() => root.unmount())
      const results: Result[] = []
      function View({ given }: { given: Props }) {
        // Keeps the result of each evaluation, so a test can also look at states that were soon
        // replaced.
        results.push(hook(given))
        return null
      }
      // `flushSync` finishes rendering before it returns, so a result is there right after `use`
      // or `show`. Showing other props keeps the hook's state, because `View` stays the same
      // component within one call of `use`.
      const show = (given: Props) =>
        flushSync(() =>
          root.render(
            <Dashboard>
              <Around>
                <View given={given} />
              </Around>
            </Dashboard>,
          ),
        )
      show(props)
      return {
        show,
        end: () => root.unmount(),
        /** Of every evaluation. */
        results,
        // A getter, so that it gives the latest result each time. Taking `result` out of the
        // object once would freeze it at that moment.
        get result() {
          return results.at(-1)!
        },
      }
    },
  }
}
