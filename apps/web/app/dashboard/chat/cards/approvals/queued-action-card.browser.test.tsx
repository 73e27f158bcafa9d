import { openTestPage } from '@zenqo/hooks/testing/open-test-page.tsx'
import { createPortal } from 'react-dom'
import { expect, onTestFinished, test } from 'vitest'
import { approvalOf, uuidOf } from '../testing/fixtures.ts'
import { QueuedActionCard } from './queued-action-card.tsx'

test('a mail that was sent from the composer is not called cancelled', async () => {
  const page = await openTestPage()
  onTestFinished(() => page.close())
  const approval = approvalOf({ status: 'rejected', draftRef: { draftId: uuidOf(3), revision: 1 } })
  const host = document.createElement('div')
  page.use(
    () => null,
    undefined,
    () => createPortal(<QueuedActionCard approval={approval} error={null} />, host),
  )
  expect(host.textContent).toBe('Cancelled Ada.')
  await page.engine.query(
    `INSERT INTO mailbox_messages (id, user_id, workspace_id, message_id, folder, status, is_outbound, sent_at)
     VALUES ($1, $2, $3, 'm', 'sent', 'sent', true, now())`,
    [uuidOf(3), page.userId, page.workspaceId],
  )
  await expect.poll(() => host.textContent, { timeout: 15_000 }).toBe('Sent Ada.')
})
