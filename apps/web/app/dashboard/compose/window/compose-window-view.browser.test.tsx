import { openTestPage } from '@zenqo/hooks/testing/open-test-page.tsx'
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { createPortal } from 'react-dom'
import { expect, onTestFinished, test } from 'vitest'
import { composeSessions, openCompose, resetCompose } from '../compose-sessions.ts'
import { ComposeWindowView } from './compose-window-view.tsx'
import { personOf } from './person.ts'

/** The window of a stored draft to Ada, which `store` puts into the mailbox as another device has left it. */
async function openDraftWindow() {
  const page = await openTestPage()
  onTestFinished(() => (resetCompose(), page.close()))
  const draftId = crypto.randomUUID()
  const ada = { email: 'ada@engines.example', name: 'Ada' }
  const initial = { mode: 'edit-draft', draftId, accountId: crypto.randomUUID(), to: [ada], header: ada } as const
  openCompose({ initial })
  const [session] = composeSessions()
  const host = document.body.appendChild(document.createElement('div'))
  onTestFinished(() => host.remove())
  page.use(
    () => null,
    undefined,
    () => (
      <QueryClientProvider client={new QueryClient()}>
        {createPortal(<ComposeWindowView session={session!} initial={initial} person={personOf(initial)} />, host)}
      </QueryClientProvider>
    ),
  )
  await expect.poll(() => host.querySelector('h2')?.textContent, { timeout: 15_000 }).toBe('Ada')
  const store = (folder: 'drafts' | 'sent') =>
    page.engine.query(
      `INSERT INTO mailbox_messages (id, user_id, workspace_id, message_id, folder, is_draft, is_outbound, status, sent_at,
         body_text, to_recipients, cc_recipients)
       VALUES ($1, $2, $3, 'm', $4, $5, true, 'sent', now(),
         'Hello', '[{"email":"tom@engines.example"}]', '[{"email":"eve@engines.example"}]')`,
      [draftId, page.userId, page.workspaceId, folder, folder === 'drafts'],
    )
  const refuseSaves = () =>
    page.engine.query(
      `INSERT INTO _conflict_log (id, kind, op, table_name, row_id, ts, dropped_payload)
       VALUES ('refused', 'rejection', 'mail.draftSave', '', '', $1, $2)`,
      [Date.now() + 60_000, JSON.stringify({ op: { payload: { id: draftId } } })],
    )
  return { host, store, refuseSaves }
}

test('a change made elsewhere shows while the user moves the caret without typing', async () => {
  const { host, store } = await openDraftWindow()
  await expect.poll(() => host.contains(document.activeElement)).toBe(true)
  const moves = setInterval(() => host.dispatchEvent(new Event('pointerdown', { bubbles: true })), 200)
  onTestFinished(() => clearInterval(moves))
  await store('drafts')
  await expect.poll(() => host.textContent, { timeout: 15_000 }).toMatch(/To.*tom@engines.*Cc.*eve@engines.*Hello/)
})

test.each([
  { state: 'sent elsewhere', notice: 'This draft was sent elsewhere' },
  { state: 'refused by the server', notice: 'Couldn’t sync this draft' },
])(
  'closing the window of a mail that was $state keeps its newer edits as a minimised draft',
  async ({ state, notice }) => {
    const { host, store, refuseSaves } = await openDraftWindow()
    await expect.poll(() => host.querySelector('[aria-label=Message]') === document.activeElement).toBe(true)
    document.execCommand('insertText', false, 'PS')
    await (state === 'sent elsewhere' ? store('sent') : refuseSaves())
    await expect.poll(() => host.textContent, { timeout: 15_000 }).toContain(notice)
    host.querySelector<HTMLElement>('[aria-label=Close]')!.click()
    await expect.poll(() => composeSessions().map(({ phase }) => phase)).toEqual(['minimized'])
  },
)
