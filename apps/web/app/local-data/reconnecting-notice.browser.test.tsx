/*
 * Leads one mounted notice through a table of statuses and durations on fake time and looks for
 * its text after each step. A row builds on the time that the rows before it have used up.
 */
import { createTestDashboard } from '@zenqo/hooks/testing/create-test-dashboard.tsx'
import { userId, workspaceId } from '@zenqo/local-db/engine/testing/sample-store.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { render } from '@zenqo/ui/testing/render.ts'
import { flushSync } from 'react-dom'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ReconnectingNotice } from './reconnecting-notice.tsx'

const valueOf = (status: 'open' | 'reconnecting') =>
  ({ status, db: {} as AdmittedDb, error: null, isCold: true }) as const

test('a lapse that lasts is explained until it is over, and short ones are not', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { Dashboard, publish } = createTestDashboard({ userId, workspaceId }, valueOf('open'))
  render(
    <Dashboard>
      <ReconnectingNotice />
    </Dashboard>,
  )
  // The open row ends the first lapse after 1000 ms, so the next 1000 ms are silent too. Only the
  // fifth row, which makes it 2000 ms without a break, brings the text.
  for (const [status, forMs, isSaid] of [
    ['open', 5000, false],
    ['reconnecting', 1000, false],
    ['open', 0, false],
    ['reconnecting', 1000, false],
    ['reconnecting', 1000, true],
    ['open', 0, false],
  ] as const) {
    // flushSync brings the updates into the document at once, so the plain expect below needs no
    // waiting.
    flushSync(() => publish(valueOf(status)))
    flushSync(() => vi.advanceTimersByTime(forMs))
    expect(document.body.textContent.includes('Reconnecting…')).toBe(isSaid)
  }
})
