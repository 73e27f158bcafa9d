import { DOMSerializer } from '@tiptap/pm/model'
import { LocalActionsProvider } from '@zenqo/hooks/local-actions/local-actions-provider.tsx'
import { LocalActionsContext, useLocalActions } from '@zenqo/hooks/local-actions/use-local-actions.ts'
import { openTestPage } from '@zenqo/hooks/testing/open-test-page.tsx'
import { expect, onTestFinished, test, vi } from 'vitest'
import { QUOTE_MARKER } from '../../mail-body/quotes.ts'
import { useComposeCore } from './use-compose-core.ts'
import { unsavedDraftsKey } from './unsaved-drafts.ts'

async function openDraft(bodyHtml = '<p>Hi</p>') {
  const page = await openTestPage()
  onTestFinished(() => page.close())
  const initial = { accountId: crypto.randomUUID(), subject: 'S', bodyHtml }
  // They outlast the draft's view.
  const actions = page.use(useLocalActions, undefined, LocalActionsProvider)
  await expect.poll(() => actions.result).not.toBeNull()
  const view = page.use(useComposeCore, { initial, onClose() {} }, ({ children }) => (
    <LocalActionsContext value={actions.result}>{children}</LocalActionsContext>
  ))
  await expect.poll(() => view.result.editor).not.toBeNull()
  return {
    view,
    write: () => view.result.editor!.chain().focus('end').toggleBold().insertContent('!').run(),
    async saved() {
      const { rows } = await page.engine.query<{ html: string }>(
        `SELECT payload ->> 'bodyHtml' AS html FROM _outbox WHERE op = 'mail.draftSave' ORDER BY created_at`,
      )
      return rows.at(-1)?.html
    },
    kept: () => localStorage.getItem(unsavedDraftsKey(page)),
  }
}
type Draft = Awaited<ReturnType<typeof openDraft>>

test.each<[string, (draft: Draft) => unknown]>([
  ['its window is closed', ({ view }) => view.result.close()],
  ['its view goes away', ({ view }) => view.end()],
  ['another composer takes the draft over', ({ view }) => (void view.result.flush(), view.end())],
  ['the window loses the focus', () => window.dispatchEvent(new Event('blur'))],
])('the last key and its format are saved when %s right after it', async (_, end) => {
  const draft = await openDraft()
  draft.write()
  end(draft)
  await expect.poll(draft.saved).toContain('Hi<strong>!</strong>')
})

test('the last key and its format are kept when the page is left right after it', async () => {
  const { view, write, kept } = await openDraft()
  write()
  window.dispatchEvent(new Event('pagehide'))
  expect(kept()).toContain('Hi<strong>!</strong>')
  await view.result.close()
})

test('a change of format alone is saved', async () => {
  const { view, saved } = await openDraft()
  view.result.editor!.chain().selectAll().toggleItalic().run()
  expect(await view.result.close()).toBe(true)
  expect(await saved()).toContain('<em>Hi</em>')
})

test('a picture is pasted only where the mail can hold it with its quote', async () => {
  const picture = `<img src="data:image/png;base64,${'A'.repeat(5 * 2 ** 20)}">`
  const { view } = await openDraft(`<p>Hi</p><blockquote ${QUOTE_MARKER}="">${picture}</blockquote>`)
  view.result.editor!.view.pasteHTML(picture)
  view.result.editor!.view.pasteHTML('there')
  expect(view.result.editor!.view.dom.querySelectorAll('img[src]')).toHaveLength(0)
  await expect.poll(() => view.result.bodyText).toBe('thereHi')
  await view.result.close()
})

test('a key makes no HTML of the mail, which takes long with a picture in it', async () => {
  const { view, saved } = await openDraft('<p>Hi <img src="data:,"></p>')
  const serialize = vi.spyOn(DOMSerializer.prototype, 'serializeFragment')
  onTestFinished(() => serialize.mockRestore())
  for (const key of 'there') view.result.editor!.chain().focus('end').insertContent(key).run()
  await expect.poll(() => view.result.bodyText).toBe('Hi there')
  expect(serialize).not.toHaveBeenCalled()
  await view.result.close()
  expect(await saved()).toContain('there')
})
