import { openTestPage } from '@zenqo/hooks/testing/open-test-page.tsx'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ComposeToasts } from './compose-toast-strip.tsx'
import { composeToasts, showNotSentToast } from './compose-toasts.ts'
import { createComposer } from '../core/composer.ts'
import { useDraftOutcome } from '../../mailbox/use-draft.ts'
import { reportSent } from '../core/use-draft-watch.ts'
import { reportUnsentDraft } from './unsent-draft.ts'

test('a mail whose answer was lost is reported as sent, though its composer is gone', async () => {
  const page = await openTestPage()
  onTestFinished(() => page.close())
  const { db, userId, workspaceId } = page
  const onClose = vi.fn<() => void>()
  const composer = createComposer(
    { accountId: 'work', to: 'ada@engines.example', subject: 'Hello' },
    { db, scope: { userId, workspaceId }, saveDraft: async () => ({ ok: true }), deleteDraft: async () => {}, onClose },
    createFakeTime(),
  )
  const fetch = vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('connection lost'))
  onTestFinished(() => fetch.mockRestore())
  expect(await composer.send()).toBe(false)
  composer.dispose()
  const { draftId } = composer
  showNotSentToast(() => {}, undefined, { draftId, reportSent: sent => reportSent(composer, sent) })
  page.use(
    () => null,
    undefined,
    () => <ComposeToasts />,
  )
  const shown = () => composeToasts().map(({ text }) => text)
  expect(shown()).toEqual(['Your mail was not sent.'])

  await page.engine.query(
    `INSERT INTO mailbox_messages (id, user_id, workspace_id, message_id, folder, status, is_outbound, sent_at)
     VALUES ($1, $2, $3, 'm', 'sent', 'sent', true, now())`,
    [draftId, userId, workspaceId],
  )
  await expect.poll(shown, { timeout: 15_000 }).toEqual(['Your mail was sent.'])
  expect(onClose).toHaveBeenCalledOnce()
})

test.each([
  { before: 'missing', end: 'DELETE FROM mailbox_messages WHERE id = $1' },
  { before: 'scheduled', end: `UPDATE mailbox_messages SET folder = 'sent', is_draft = false WHERE id = $1` },
])('the notice of a mail that is still $before here goes with its draft, and not before', async ({ before, end }) => {
  const page = await openTestPage()
  onTestFinished(() => page.close())
  const draftId = crypto.randomUUID()
  const put = (folder: string) =>
    page.engine.query(
      `INSERT INTO mailbox_messages (id, user_id, workspace_id, message_id, folder, is_draft)
       VALUES ($1, $2, $3, 'm', $4, true) ON CONFLICT (id) DO UPDATE SET folder = excluded.folder`,
      [draftId, page.userId, page.workspaceId, folder],
    )
  if (before !== 'missing') await put(before)
  reportUnsentDraft(draftId)
  page.use(
    () => null,
    undefined,
    () => <ComposeToasts />,
  )
  // It reads after the notice does.
  const view = page.use(useDraftOutcome, draftId)
  const isDraft = () => expect.poll(() => view.result?.is_draft, { timeout: 15_000 })
  await isDraft().toBe(false)
  await put('drafts')
  await isDraft().toBe(true)
  const isShown = () => composeToasts().some(({ unsent }) => unsent?.draftId === draftId)
  expect(isShown()).toBe(true)
  await page.engine.query(end, [draftId])
  await expect.poll(isShown, { timeout: 15_000 }).toBe(false)
})
