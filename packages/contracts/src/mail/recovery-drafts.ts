import { z } from 'zod'
import { outboundDraftSchema } from '../chat/outbound-draft.ts'

/** A draft of the assistant that waits in Needs you. */
export type RecoveryDraft = z.infer<typeof RecoveryDrafts>[number]
export const RecoveryDrafts = z.array(
  z.object({
    instructionId: z.string(),
    itemId: z.string(),
    draftId: z.string(),
    draft: outboundDraftSchema,
    /** What the draft is for. */
    title: z.string(),
    /** What the user should check before sending. */
    needsReview: z.array(z.string()),
    createdAt: z.string(),
  }),
)
