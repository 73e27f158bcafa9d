import type { ComposerHandoff } from '@zenqo/contracts/chat/composer-handoff.ts'
import { handshake } from '@zenqo/contracts/extension-handshake.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { releaseComposerDraft } from './release-draft.ts'

const ID = '0190a000-0000-7000-8000-000000000001'
const contact = { type: 'contact', id: ID, label: 'Ada' } as const
const HANDOFF: ComposerHandoff = {
  version: 1,
  kind: 'composer_handoff',
  userId: ID,
  workspaceId: ID,
  source: { channel: 'linkedin_dm', contactId: ID, sessionOwnerId: ID },
  draft: {
    version: 1,
    kind: 'outbound_draft',
    draftId: ID,
    revision: 2,
    channel: 'linkedin_dm',
    mode: 'new',
    recipients: { to: [contact], cc: [], bcc: [] },
    body: 'Hello',
    status: 'draft',
    capabilities: [],
  },
}
const proposal = (body = 'Hello') => ({
  approval: {
    version: 1,
    kind: 'approval',
    approvalId: ID,
    action: 'send_dm',
    title: 'Send',
    primaryVerb: 'Send',
    subject: contact,
    draftRef: { draftId: ID, revision: 2 },
    preview: { channel: 'linkedin_dm', to: [contact], body },
    status: 'pending',
  },
})
const execute = (body = 'Hello') => ({
  clientExecute: { action: 'send_dm', params: { contactId: ID, draftId: ID, body } },
})
const ask = (nonce: string) => ({
  ask: {
    id: ID,
    state: 'open',
    accepts: ['session'],
    actionHash: 'a'.repeat(64),
    nonce,
    messagePreviews: [{ draftId: ID, revision: 2 }],
  },
})
const LOST = null

/** Responds to requests in order, and returns their bodies. */
function serve(replies: readonly (object | null)[]) {
  const requests: unknown[] = []
  vi.stubGlobal('fetch', async (_path: string, { body }: RequestInit) => {
    const reply = replies[requests.push(body && JSON.parse(String(body))) - 1]
    if (!reply) throw new TypeError('network error')
    return Response.json(reply)
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  return requests
}

function playExtension(result: object) {
  const root = document.documentElement
  root.setAttribute(handshake.EXTENSION_DATASET_ATTR, handshake.EXTENSION_PRESENT_MARKER)
  onTestFinished(() => root.removeAttribute(handshake.EXTENSION_DATASET_ATTR))
  const reply = (detail: object) => dispatchEvent(new CustomEvent(handshake.EVENT_LINKEDIN_SEND_DM_RESULT, { detail }))
  function handleRequest(event: Event) {
    reply({ requestId: 'another', ok: true })
    reply({ ...result, requestId: (event as CustomEvent).detail.requestId })
  }
  addEventListener(handshake.EVENT_LINKEDIN_SEND_DM, handleRequest, { once: true })
}

test.each([
  { name: 'a lost proposal', replies: [LOST], message: 'Could not reach', retrySafe: true },
  { name: 'another text in the preview', replies: [proposal('Bye')], message: 'preview changed', retrySafe: false },
  { name: 'a lost confirmation', replies: [proposal(), LOST], message: 'could not be confirmed', retrySafe: false },
  { name: 'a bare refusal', replies: [proposal(), { ok: false }], message: 'Could not confirm', retrySafe: false },
  {
    name: 'another text to deliver',
    replies: [proposal(), execute('Bye')],
    message: 'details changed',
    retrySafe: false,
  },
  { name: 'a short nonce', askId: ID, replies: [ask('b'.repeat(31))], message: 'preview changed', retrySafe: true },
  {
    name: 'a lost approval',
    askId: ID,
    replies: [ask('b'.repeat(32)), LOST],
    message: 'could not be confirmed',
    retrySafe: false,
  },
])('$name stops the release', async ({ askId, replies, message, retrySafe }) => {
  const requests = serve(replies)
  const result = await releaseComposerDraft({ ...HANDOFF, ...(askId && { askId }) })
  expect(result).toEqual({ ok: false, message: expect.stringContaining(message), retrySafe })
  expect(requests).toHaveLength(replies.length)
})

test.each([
  { answer: { ok: true }, outcome: 'sent', result: { ok: true } },
  { answer: { ok: false, errorCode: 'declined' }, outcome: 'failed', result: { ok: false, retrySafe: true } },
  { answer: { ok: false, errorCode: 'network-error' }, outcome: 'unknown', result: { ok: false, retrySafe: false } },
])('the extension’s outcome "$outcome" is reported to the server', async ({ answer, outcome, result }) => {
  const requests = serve([proposal(), execute(), {}])
  playExtension(answer)
  expect(await releaseComposerDraft(HANDOFF)).toMatchObject(result)
  expect(requests[2]).toMatchObject({ operation: 'resolve', outcome })
})
