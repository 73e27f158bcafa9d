import { CreateContactSchema } from '@zenqo/contracts/operations/contacts.ts'
import type { Operation } from '@zenqo/local-db/outbox/operations/operation.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy, queryRows } from '../../database/query.ts'
import { updateContact } from '../contacts/update-contact.ts'
import { refreshConversations } from './conversations.ts'
import { noteMailTouches } from './touches.ts'

/** Splits a new contact's name, and links the mails from and to the contact's addresses. */
export const withNewContactEffects = (operation: Operation): Operation => ({
  ...operation,
  async apply(context, payload) {
    const outcome = await operation.apply(context, payload)
    const { id, fullName, primaryEmail, workEmail, personalEmail } = CreateContactSchema.parse(payload)
    await updateContact(context.localDb, { id, fullName })
    const addresses = [primaryEmail, workEmail, personalEmail].flatMap(address => address?.toLowerCase() ?? [])
    const received = await queryRows<{ conversation_id: string | null }>(
      context.localDb,
      sql`UPDATE mailbox_messages AS m SET from_contact_id = ${id}, updated_at = clock_timestamp()
        WHERE ${ownedBy(context, 'm')} AND lower(from_email) = ANY (${addresses}) AND from_contact_id IS NULL
        RETURNING conversation_id`,
    )
    await queryRows(
      context.localDb,
      sql`UPDATE message_recipients AS r SET contact_id = ${id} FROM mailbox_messages AS m
        WHERE m.id = r.message_id AND ${ownedBy(context, 'm')} AND lower(r.email) = ANY (${addresses}) AND r.contact_id IS NULL`,
    )
    await noteMailTouches(context.localDb, context, sql`r.contact_id = ${id}`)
    await refreshConversations(context, received)
    return outcome
  },
})
