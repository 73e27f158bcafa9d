import { openTestPage } from '@zenqo/hooks/testing/open-test-page.tsx'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useComposeCore } from './use-compose-core.ts'

const GIF = Uint8Array.from(atob('R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='), c => c.charCodeAt(0))

test("a picture of another program's draft is shown while its text keeps the reference, and only with its file", async () => {
  const { use, close } = await openTestPage()
  onTestFinished(close)
  const answer = async () => new Response(GIF, { headers: { 'content-type': 'image/gif' } })
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(answer)
  onTestFinished(() => fetch.mockRestore())
  const view = use(useComposeCore, {
    initial: {
      mode: 'edit-draft',
      draftId: crypto.randomUUID(),
      bodyHtml: '<p>Regards <img src="cid:Logo"></p>',
      attachments: [{ id: 'file', filename: 'logo.gif', mimeType: 'image/gif', size: 42, contentId: '<logo>' }],
    },
    onClose() {},
  })
  const shown = () => view.result.editor?.view.dom.querySelector<HTMLImageElement>('img[src]')?.src.slice(0, 5)
  await expect.poll(shown).toBe('blob:')

  // The editor makes another element for it.
  view.result.editor?.chain().focus('start').toggleBulletList().run()
  await expect.poll(shown).toBe('blob:')
  expect(view.result.proseHtml).toContain('src="cid:Logo"')

  view.result.removeAttachment('ref:file')
  await expect.poll(shown).toBe('cid:L')
})
