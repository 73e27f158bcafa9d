import { SnoozeCancelSchema, SnoozeCreateSchema, SnoozeRescheduleSchema } from '@zenqo/contracts/operations/snoozes.ts'
import { snoozedItems } from '../../../schema/tables/notes-and-tasks/snoozed-items.ts'
import { defineOperation, rowsOf } from '../operation.ts'
import { deleteRow, insertRow, updateRows } from '../write-rows.ts'

const itemRow = ({ id }: { id: string }) => rowsOf('snoozed_items', [id])

/** Hides anything until a time. */
export const snoozeCreate = defineOperation({
  name: 'snooze.create',
  schema: SnoozeCreateSchema,
  targets: itemRow,
  async apply(context, { contextText, sourceTitle, sourcePreview, mentions = [], ...item }) {
    await insertRow(context, snoozedItems, {
      id: item.id,
      entity_type: item.entityType,
      entity_id: item.entityId,
      snooze_until: item.snoozeUntil,
      context_text: contextText ?? null,
      source_title: sourceTitle ?? null,
      source_preview: sourcePreview ?? null,
      mentions,
    })
    const texts = { contextText, sourceTitle, sourcePreview }
    const given = Object.fromEntries(Object.entries(texts).filter(([, text]) => typeof text === 'string'))
    return { outboxPayload: { ...item, ...given, mentions }, value: { id: item.id } }
  },
})

export const snoozeCancel = defineOperation({
  name: 'snooze.cancel',
  schema: SnoozeCancelSchema,
  targets: itemRow,
  async apply(context, payload) {
    await deleteRow(context, snoozedItems, payload.id)
    return { outboxPayload: payload, value: { id: payload.id } }
  },
})

export const snoozeReschedule = defineOperation({
  name: 'snooze.reschedule',
  schema: SnoozeRescheduleSchema,
  targets: itemRow,
  async apply(context, payload) {
    await updateRows(context, snoozedItems, [payload.id], { snooze_until: payload.snoozeUntil })
    return { outboxPayload: payload, value: { id: payload.id } }
  },
})
