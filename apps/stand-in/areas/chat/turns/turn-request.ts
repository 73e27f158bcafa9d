/*
 * Checks the bodies of the two turn requests, the one that posts a turn and the one that stops it.
 * The routes parse with these schemas before they touch a run or the database.
 */
import { MEMBER_FILES_PER_MESSAGE } from '@zenqo/contracts/chat/inputs.ts'
import { CHAT_TURN_STOP_REASONS } from '@zenqo/contracts/chat/stop-reasons.ts'
import { ChatWorkingContext } from '@zenqo/contracts/chat/working-context.ts'
import { lowerCaseUuid } from '@zenqo/contracts/fields.ts'
import { z } from 'zod'

/** What this server reads of a turn. A turn goes without a context that is invalid. */
export type TurnRequest = z.infer<typeof TurnRequest>
/**
 * The last message must exist and be the user's, because its content becomes the question; an
 * empty list fails too. Only pageEntityRef and workingContext fall back to undefined when invalid.
 * Any other bad field rejects the request.
 */
export const TurnRequest = z.object({
  turnId: lowerCaseUuid,
  conversationId: lowerCaseUuid.nullable(),
  messages: z
    .array(z.object({ role: z.enum(['user', 'assistant']), content: z.string() }))
    .refine(messages => messages.at(-1)?.role === 'user', 'The last message must be the user’s.'),
  truncateAfterMessageId: lowerCaseUuid.optional(),
  initiatingDeviceId: z.string().optional(),
  localToolProtocolVersion: z.string().optional(),
  pageEntityRef: z.object({ kind: z.string(), id: lowerCaseUuid }).optional().catch(undefined),
  workingContext: ChatWorkingContext.optional().catch(undefined),
  groupCreation: z.object({ groupId: lowerCaseUuid }).optional(),
  inputIds: z.array(z.string()).max(MEMBER_FILES_PER_MESSAGE).optional(),
})

export const StopRequest = z.object({ turnId: lowerCaseUuid, reason: z.enum(CHAT_TURN_STOP_REASONS) })
