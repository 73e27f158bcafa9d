import { render } from '@zenqo/ui/testing/render.ts'
import { toast } from 'sonner'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { buildResolveCid } from '../../mailbox/attachment-chips.ts'
import { InviteRsvp } from './invite-rsvp.tsx'
import { MessageContent, type MessageContentProps } from './message-content.tsx'

const GIF = Uint8Array.from(atob('R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='), c => c.charCodeAt(0))
const file = (type: string) => new Response(GIF, { headers: { 'content-type': type } })

function show(props: Partial<MessageContentProps>, answer: (path: string) => Response) {
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async path => answer(String(path)))
  onTestFinished(() => fetch.mockRestore())
  const base = {
    messageId: 'm',
    html: null,
    text: 'Hello',
    loading: false,
    error: null,
    attachments: [],
    firstLine: '',
  }
  render(<MessageContent {...base} expectsAttachment={false} {...props} />)
  return fetch
}

test('an invitation keeps its last accepted answer when a later one is refused, and when it is opened again', async () => {
  const answers = [{ ok: true }, { ok: false, message: 'The event was cancelled.' }]
  const invitation = { messageId: 'answered', html: '<!--zenqo:invite:outlook--><p>Come</p>' }
  show(invitation, () => Response.json(answers.shift()))
  await page.getByRole('button', { name: 'Yes' }).click()
  await expect.element(page.getByText('Going — response sent')).toBeVisible()
  await page.getByRole('button', { name: 'Maybe' }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('The event was cancelled.')
  await expect.element(page.getByRole('button', { name: 'Yes' })).toHaveAttribute('aria-pressed', 'true')
  show(invitation, () => Response.json({}))
  await expect.element(page.getByText('Going — response sent')).toBeVisible()
})

test('an answer to an invitation that fails after the user has left the mail is reported until the next one', async () => {
  let fail = () => {}
  const response = new Promise<Response>(resolve => (fail = () => resolve(Response.json({}, { status: 500 }))))
  const fetch = vi.spyOn(window, 'fetch').mockReturnValue(response)
  onTestFinished(() => fetch.mockRestore())
  const show = render(<InviteRsvp messageId="m" subject="Workshop" />)
  await page.getByRole('button', { name: 'No' }).click()
  show(null)
  fail()
  await expect
    .poll(() => toast.getToasts())
    .toMatchObject([{ title: 'Couldn’t send your response.', description: 'Workshop' }])
  show(<InviteRsvp messageId="m" />)
  await page.getByRole('button', { name: 'Yes' }).click()
  expect(toast.getToasts()).toEqual([])
})

test('an answer to an invitation that got no response is not repeated after a newer one', async () => {
  const sent: string[] = []
  let fail = () => {}
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async (_, init) => {
    const { response } = JSON.parse(String(init?.body)).payload
    sent.push(response)
    if (response === 'yes') await new Promise((_, reject) => (fail = () => reject(new TypeError('connection lost'))))
    return Response.json({ ok: true })
  })
  onTestFinished(() => fetch.mockRestore())
  render(['reader', 'panel'].map(place => <InviteRsvp key={place} messageId="m" />))
  await page.getByRole('button', { name: 'Yes' }).first().click()
  await page.getByRole('button', { name: 'No' }).last().click()
  fail()
  await expect.element(page.getByRole('button', { name: 'Yes' }).first()).toBeEnabled()
  expect(sent).toEqual(['yes', 'no'])
})

test('inline images are shown only when the server sends a plain image type', async () => {
  const attachments = ['gif', 'svg'].map(id => ({ id, filename: id, contentId: id }))
  show(
    { html: '<img src="cid:GIF"><img src="cid:svg">', attachments, resolveCid: buildResolveCid('m', attachments) },
    path => file(path.endsWith('gif') ? 'image/gif' : 'image/svg+xml'),
  )
  const sources = () =>
    [...(document.querySelector<HTMLIFrameElement>('iframe[title]')?.contentDocument?.images ?? [])].map(image =>
      image.src.slice(0, 4),
    )
  await expect.poll(sources, { timeout: 10_000 }).toEqual(['blob', ''])
})

test('the preview pages by key, fetches each file once, retries a failed one, and returns to the last chip', async () => {
  const attachments = ['a', 'b'].map(id => ({ id, filename: `${id}.gif`, mimeType: 'image/gif' }))
  const statuses = [500]
  const fetch = show({ attachments }, path =>
    path.endsWith('=b') && statuses.length > 0
      ? new Response('', { status: statuses.pop()! })
      : file('application/octet-stream'),
  )
  await page.getByRole('button', { name: 'a.gif', exact: true }).click()
  await expect.element(page.getByAltText('a.gif')).toBeVisible()
  await page.getByRole('button', { name: 'Next attachment' }).click()
  await expect.element(page.getByText('This file can not be previewed here.')).toBeVisible()
  await userEvent.keyboard('{ArrowLeft}')
  await expect.element(page.getByText('1 of 2')).toBeVisible()
  await userEvent.keyboard('{ArrowRight}{ArrowRight}')
  await expect.element(page.getByAltText('b.gif')).toBeVisible()
  expect(fetch).toHaveBeenCalledTimes(3)
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('button', { name: 'b.gif', exact: true })).toHaveFocus()
})

test('a double click downloads a file once, and shows that it is under way', async () => {
  const fetch = show({ attachments: [{ id: 'a', filename: 'a.xlsx' }] }, () => file('image/gif'))
  fetch.mockReturnValue(new Promise(() => {}))
  const download = page.getByRole('button', { name: 'Download a.xlsx' })
  await download.dblClick()
  await expect.element(download).toHaveAttribute('aria-busy', 'true')
  expect(fetch).toHaveBeenCalledOnce()
})
