import { createHash } from 'node:crypto'
import type { AskMessagePreview, WireAsk } from '@zenqo/contracts/chat/ask.ts'
import type { EntityRef } from '@zenqo/contracts/chat/mutation-receipt.ts'
import { asText } from '../../sample/world/moments.ts'
import { type Draft, readDraft } from '../actions/drafts/drafts.ts'
import type { AreaContext } from '../area.ts'
import { type Ask, stateOf } from './ask-records.ts'

const sha256 = (value: unknown) => createHash('sha256').update(JSON.stringify(value)).digest('hex')

/** The ask as clients get it. Hash and nonce derive from all that an approval would do, so any edit renews both. */
export async function describeAsk(
  server: AreaContext,
  ask: Ask,
  parts: { messages?: boolean; event?: boolean } = {},
): Promise<WireAsk> {
  const { id, kind, origin, face, accepts, conversationId, event } = ask
  const drafts = (await Promise.all(ask.draftIds.map(draftId => readDraft(server, draftId)))).filter(
    draft => draft !== null,
  )
  const actionHash = sha256([id, ask.version, event, drafts])
  return {
    id,
    kind,
    origin,
    state: stateOf(ask, server.time.now()),
    face: event ? { ...face, bigLine: event.title } : face,
    accepts,
    actionHash,
    nonce: sha256(['nonce', actionHash]).slice(0, 32),
    conversationId,
    openedAt: asText(ask.openedAt),
    islandUntil: asText(ask.islandUntil),
    expiresAt: asText(ask.expiresAt),
    supersededBy: null,
    ...(parts.messages && { messagePreviews: drafts.map(previewOf) }),
    ...(parts.event && event && { event }),
  }
}

const addressOf = ({ type, id, label }: EntityRef) => (type === 'email' ? id : label)

function previewOf({ part }: Draft): AskMessagePreview {
  const { draftId, revision, channel, recipients, subject = null, body, attachments = [] } = part
  return {
    itemId: draftId,
    draftId,
    revision,
    channel,
    to: recipients.to.map(addressOf),
    cc: recipients.cc.map(addressOf),
    bcc: recipients.bcc.map(addressOf),
    subject,
    body,
    attachments: attachments.map(({ filename }) => filename),
    replyTo: null,
    people: (part.recipientContacts ?? recipients.to).map(({ id, label }) => ({ contactId: id, name: label })),
  }
}
