import type { Approval } from '@zenqo/contracts/chat/approval.ts'
import type { MutationReceipt } from '@zenqo/contracts/chat/mutation-receipt.ts'
import type { OutboundDraft } from '@zenqo/contracts/chat/outbound-draft.ts'
import { onTestFinished, vi } from 'vitest'
import type { ChatToolPart } from '../../../chat-session/turns.ts'
import type { ReceiptItem } from '../receipts/receipt-copy.ts'

export const uuidOf = (n: number) => `abcdef00-0000-4000-8000-${String(n).padStart(12, '0')}`

const ADA = { type: 'contact', id: uuidOf(1), label: 'Ada' } as const

export const toolPart = (toolName: string, output: unknown, fields: Partial<ChatToolPart> = {}): ChatToolPart => ({
  toolCallId: crypto.randomUUID(),
  toolName,
  output,
  ...fields,
})

export const approvalOf = (fields: Partial<Approval>): Approval => ({
  version: 1,
  kind: 'approval',
  approvalId: uuidOf(2),
  action: 'archive_contact',
  title: 'Archive',
  primaryVerb: 'Confirm',
  subject: ADA,
  preview: { to: [] },
  status: 'pending',
  ...fields,
})

export const draftOf = (fields: Partial<OutboundDraft> = {}): OutboundDraft => ({
  version: 1,
  kind: 'outbound_draft',
  draftId: uuidOf(3),
  revision: 1,
  channel: 'email',
  mode: 'new',
  recipients: { to: [ADA], cc: [], bcc: [] },
  body: 'Hello',
  status: 'draft',
  capabilities: [],
  ...fields,
})

/** The items are named P0, P1 and so on; the applied ones can be undone. */
export const receiptOf = (
  statuses: ReceiptItem['status'][],
  fields: Partial<MutationReceipt> = {},
): MutationReceipt => ({
  version: 1,
  kind: 'mutation_receipt',
  receiptId: uuidOf(4),
  action: 'note.add',
  status: 'applied',
  subject: ADA,
  items: statuses.map((status, index) => ({
    itemId: uuidOf(10 + index),
    entity: { type: 'contact', id: uuidOf(20 + index), label: `P${index}` },
    status,
    undo: { available: status === 'applied', expiresAt: null },
  })),
  capabilities: [],
  ...fields,
})

export const refusal = (status: number, body: object = {}) => Response.json({ ok: false, ...body }, { status })
export const noConnection = () => new Response('fetch failed', { status: 502 })

/** Responds to the page's requests in order, and all later ones with the last body. Returns the log of requests. */
export function stubServer(...responses: (object | Promise<object>)[]) {
  const requests: { route: string; body: unknown }[] = []
  const stub = vi.spyOn(globalThis, 'fetch').mockImplementation(async (path, init) => {
    requests.push({ route: `${init?.method} ${path}`, body: init?.body && JSON.parse(String(init.body)) })
    const response = await (responses[requests.length - 1] ?? responses.at(-1))
    return response instanceof Response ? response : Response.json(response)
  })
  onTestFinished(() => stub.mockRestore())
  return requests
}
