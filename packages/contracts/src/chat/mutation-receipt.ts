import { z } from 'zod'
import { boundedText, uuid } from '../fields.ts'

// What the assistant has changed, as the chat shows it. Newer servers may say more: readers keep it.

export const someText = boundedText(1, Infinity)

export const ENTITY_TYPES = [
  'contact',
  'group',
  'task',
  'email',
  'intent',
  'company',
  'draft',
  'memory',
  'event',
  'preference',
  'page',
] as const

export type EntityRef = z.infer<typeof entityRefSchema>
export const entityRefSchema = z.looseObject({
  type: z.enum(ENTITY_TYPES),
  /** For a recipient of type "email", the address. */
  id: someText,
  label: someText,
  secondary: z.string().exactOptional(),
})

export type MutationReceipt = z.infer<typeof mutationReceiptSchema>
export const mutationReceiptSchema = z.looseObject({
  version: z.literal(1),
  kind: z.literal('mutation_receipt'),
  receiptId: uuid,
  /** The operation's name, such as "group.add_members". */
  action: someText,
  status: z.enum(['applied', 'partially_applied', 'undone', 'failed']),
  /** What the change was made to. */
  subject: entityRefSchema,
  items: z.array(
    z.looseObject({
      itemId: uuid,
      entity: entityRefSchema,
      /** "already_present": nothing had to change. "expired": it's too late to undo it. */
      status: z.enum(['applied', 'already_present', 'undone', 'failed', 'expired']),
      message: z.string().exactOptional(),
      undo: z.looseObject({ available: z.boolean(), expiresAt: z.string().nullable() }).exactOptional(),
    }),
  ),
  capabilities: z.array(z.enum(['open', 'undo_all'])),
})

/** What the client has to do at once after a receipt was undone. */
export const ReceiptUndoLocalEffectsSchema = z.strictObject({
  version: z.literal(1),
  receiptId: uuid,
  userId: uuid,
  workspaceId: uuid,
  removedGroupMemberships: z.array(z.strictObject({ memberId: uuid, groupId: uuid })),
})

/** The body of `POST /api/chat/actions/receipts/:id/undo`. */
export type ReceiptUndoRequest = z.infer<typeof receiptUndoRequestSchema>
export const receiptUndoRequestSchema = z.union([z.object({ scope: z.literal('all') }), z.object({ itemId: uuid })])

export const receiptUndoAnswerSchema = z.object({
  ok: z.boolean().optional(),
  message: z.string().optional(),
  receipt: mutationReceiptSchema.optional(),
  localEffects: ReceiptUndoLocalEffectsSchema.optional(),
})
