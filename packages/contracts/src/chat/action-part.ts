import { z } from 'zod'
import { uuid } from '../fields.ts'
import { approvalSchema } from './approval.ts'
import { askApprovalViewSchema } from './ask.ts'
import { mutationReceiptSchema, someText } from './mutation-receipt.ts'
import { outboundDraftSchema } from './outbound-draft.ts'

const part = <Kind extends string, Shape extends z.ZodRawShape>(kind: Kind, shape: Shape) =>
  z.looseObject({ version: z.literal(1), kind: z.literal(kind), ...shape })

/** The output of a tool call that reports an action, taken or proposed. Readers keep fields that they don't know. */
export type ChatActionPart = z.infer<typeof chatActionPartV1Schema>
export const chatActionPartV1Schema = z.discriminatedUnion('kind', [
  mutationReceiptSchema,
  outboundDraftSchema,
  approvalSchema,
  part('ask_approval', { ask: askApprovalViewSchema }),
  part('navigation', { page: someText, entityId: z.string().exactOptional(), label: someText }),
  part('ui_action', {
    action: z.looseObject({ type: z.literal('highlight_inbox'), messageIds: z.array(uuid).min(1) }),
    label: someText,
  }),
  // "safe": running the tool again has no side effects.
  part('action_error', {
    action: someText,
    title: someText,
    message: someText,
    retry: z.enum(['safe', 'unsafe']),
    code: someText,
  }),
])

export type ChatActionPartOf<Kind extends ChatActionPart['kind']> = Extract<ChatActionPart, { kind: Kind }>

export const isChatActionPartV1 = (value: unknown): value is ChatActionPart =>
  chatActionPartV1Schema.safeParse(value).success

/** A card is shown in the turn. An effect is performed once, and leaves a line. */
export const CHAT_ACTION_PART_PRESENTATION = {
  mutation_receipt: 'card',
  outbound_draft: 'card',
  approval: 'card',
  ask_approval: 'card',
  action_error: 'card',
  navigation: 'effect',
  ui_action: 'effect',
} as const satisfies Record<ChatActionPart['kind'], 'card' | 'effect'>

export const chatActionPartPresentation = ({ kind }: Pick<ChatActionPart, 'kind'>) =>
  CHAT_ACTION_PART_PRESENTATION[kind]
