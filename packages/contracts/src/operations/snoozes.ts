import { z } from 'zod'
import { boundedText, uuid } from '../fields.ts'
import { moment, place, rowId, shortText } from './shared-fields.ts'

export const SnoozeEntityTypeSchema = z.enum(['email', 'feed_event', 'calendar_event', 'task', 'contact_note'])
export const SnoozeMentionSchema = z.object({ contactId: uuid, name: boundedText(1, 500), ...place })

export const SnoozeCreateSchema = z.object({
  id: uuid,
  entityType: SnoozeEntityTypeSchema,
  entityId: uuid,
  snoozeUntil: moment,
  contextText: shortText(2000).nullable().optional(),
  sourceTitle: shortText(500).nullable().optional(),
  sourcePreview: shortText(2000).nullable().optional(),
  mentions: z.array(SnoozeMentionSchema).optional(),
})
export const SnoozeCancelSchema = rowId
export const SnoozeRescheduleSchema = z.object({ id: uuid, snoozeUntil: moment })
