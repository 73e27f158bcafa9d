import { z } from 'zod'

export type CalendarReceipt = z.infer<typeof calendarReceiptSchema>
const calendarReceiptSchema = z.object({
  outcome: z.enum(['booked', 'updated', 'cancelled', 'responded', 'failed', 'unresolved']),
  title: z.string(),
  /** Both addresses can be an inviter's text: check them before they become links. */
  eventLink: z.string().optional(),
  conferenceUrl: z.string().optional(),
  detail: z.string().optional(),
  conferencePending: z.boolean().optional(),
})

const progress = z.object({ terminal: z.boolean(), state: z.string(), receipt: calendarReceiptSchema.optional() })

/** Response of `GET /api/chat/actions/operation-status/:id`. With `undo`, the client follows that one instead. */
export type OperationStatus = z.infer<typeof operationStatusSchema>
export const operationStatusSchema = progress.extend({ undo: progress.extend({ operationId: z.string() }).optional() })

/** The body of a POST there, which returns `{ ok, message, operationId }`. */
export const operationUndoRequestSchema = z.object({ operation: z.literal('undo') })
