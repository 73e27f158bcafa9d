import { z } from 'zod'
import { timestamp, uuid } from '../fields.ts'
import { someText } from './mutation-receipt.ts'
import { messageChannelSchema } from './outbound-draft.ts'

// An ask is a question that the assistant puts to the user outside the flow of a conversation.

export type AskState = z.infer<typeof askStateSchema>
const askStateSchema = z.enum(['open', 'claimed', 'done', 'failed', 'dismissed', 'withdrawn', 'expired', 'superseded'])

/** "session" is the signed-in application; the other proofs are given on the phone. */
export type AskProof = z.infer<typeof askProofSchema>
const askProofSchema = z.enum(['face', 'tap', 'session'])

const text = z.string()
const texts = z.array(text)
const link = z.looseObject({ initials: text, name: text })
const chain = z.looseObject({ first: link, second: link }).nullish()
const route = z.looseObject({ from: text, to: text }).nullish()

export type AskMessagePreview = z.infer<typeof askMessagePreviewSchema>
export const askMessagePreviewSchema = z.looseObject({
  itemId: text,
  draftId: uuid,
  revision: z.int().min(1),
  channel: messageChannelSchema,
  to: texts,
  cc: texts,
  bcc: texts,
  subject: text.nullable(),
  body: text,
  attachments: texts,
  replyTo: z.looseObject({ firstName: text, receivedAt: timestamp }).nullable(),
  people: z.array(z.looseObject({ contactId: uuid, name: text })).exactOptional(),
})

/** An ask inside a chat turn. */
export const askApprovalViewSchema = z.looseObject({
  id: uuid,
  state: askStateSchema,
  expiresAt: timestamp,
  messagePreviews: z.array(askMessagePreviewSchema).exactOptional(),
  accepts: z.array(askProofSchema),
  face: z.looseObject({
    canEditMessage: z.boolean().exactOptional(),
    kindLabel: text,
    bigLine: text,
    chain,
    route,
    title: text,
    subline: text,
    left: text,
    verb: someText,
    doneWord: text,
    workingWord: text,
  }),
})

/** What an ask's card shows. */
export type AskFace = z.infer<typeof faceSchema>
export const faceSchema = z.object({
  kindLabel: text,
  form: z.enum(['text', 'chain', 'route', 'money']).optional().catch(undefined),
  bigLine: text.default(''),
  chain,
  route,
  title: text.default(''),
  subline: text.default(''),
  /** The word on the button that declines. */
  left: text,
  verb: someText,
  doneWord: text.default(''),
  workingWord: text.default(''),
  hasMessagePreview: z.boolean().optional(),
  canEditMessage: z.boolean().optional(),
  canEditEvent: z.boolean().optional(),
  keptWord: text.optional(),
  keptLine: text.optional(),
})

export type InviteEvent = z.infer<typeof inviteEventSchema>
export const inviteEventSchema = z.object({
  title: text,
  startIso: text,
  endIso: text,
  guests: texts,
  place: text.nullable(),
  conference: z.boolean(),
  conferenceName: text,
  message: text,
  /** The calendar's account. */
  calendar: text,
  calendarName: text,
  timezone: text.nullable(),
  /** "move" when an existing event is moved; `verb` then names the action. */
  change: text.optional(),
  verb: text.optional(),
})

const textOrNull = text.nullable().default(null)
const epochMs = text.nullish().transform(value => {
  const time = Date.parse(value ?? '')
  return Number.isNaN(time) ? null : time
})

/** An ask of `GET /api/asks/open` (`{ asks }`) and of the routes of one ask (`{ ask }`), with its times as numbers. */
export type DeskAsk = z.output<typeof deskAskSchema>
export const deskAskSchema = z.object({
  id: uuid,
  kind: text,
  origin: textOrNull,
  state: askStateSchema,
  face: faceSchema,
  accepts: z.array(askProofSchema),
  /** With `nonce`, it binds an answer to the version of the ask that the user saw. */
  actionHash: textOrNull,
  nonce: textOrNull,
  conversationId: textOrNull,
  openedAt: epochMs,
  /** Until when it may float outside the chat. */
  islandUntil: epochMs,
  expiresAt: epochMs,
  supersededBy: textOrNull,
})

/** As the server sends it. `?messages=none` leaves out the previews, and only `?event=full` brings the event. */
export type WireAsk = z.input<typeof deskAskSchema> & { messagePreviews?: AskMessagePreview[]; event?: InviteEvent }

export const ACTION_HASH = /^[0-9a-f]{64}$/
export const ASK_NONCE = /^[0-9a-f]{32}$/

/** The body of `POST /api/asks/:id/answer`, which returns `{ status, ask }`, or `{ code, message, ask }`. */
export const askAnswerRequestSchema = z.object({
  decision: z.enum(['approve', 'not_now']),
  proof: z.literal('session'),
  expected: z.object({ actionHash: text.regex(ACTION_HASH), nonce: text.regex(ASK_NONCE) }).optional(),
})

/** The body of `PATCH /api/asks/:id/event`, which returns `{ ask }` with a new hash and nonce. */
export type InviteEditRequest = z.infer<typeof inviteEditRequestSchema>
export const inviteEditRequestSchema = inviteEventSchema
  .pick({ title: true, startIso: true, endIso: true, guests: true, place: true, conference: true, message: true })
  .extend({ expected: z.object({ actionHash: text }) })

export type AskRefusalCode = 'VALIDATION' | 'ASK_CHANGED' | 'ASK_CLOSED' | 'ASK_EXPIRED'
