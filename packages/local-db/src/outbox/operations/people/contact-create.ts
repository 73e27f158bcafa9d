import { CreateContactSchema } from '@zenqo/contracts/operations/contacts.ts'
import { contacts } from '../../../schema/tables/people/contacts.ts'
import { defineOperation, type LocalMutationContext, rowsOf } from '../operation.ts'
import { insertRow } from '../write-rows.ts'

export const contactCreate = defineOperation({
  name: 'contact.create',
  schema: CreateContactSchema,
  targets: ({ id }) => rowsOf('contacts', [id]),
  async apply(context, contact) {
    const { id, primaryEmail, currentCompanyGid, currentCompanyName } = contact
    await insertRow(context, contacts, {
      id,
      full_name: contact.fullName,
      primary_email: primaryEmail ?? null,
      email_source: primaryEmail ? 'manual' : null,
      current_title: contact.currentTitle ?? null,
      current_company_gid: currentCompanyGid ?? null,
      current_company_name: currentCompanyName ?? (await readCompanyName(context, currentCompanyGid)),
      relationship_type: contact.relationshipType ?? 'connection',
      phone_number: contact.phoneNumber ?? null,
      data_source: 'manual',
      work_email: contact.workEmail ?? null,
      personal_email: contact.personalEmail ?? null,
      location_name: contact.locationName ?? null,
      linkedin_url: contact.linkedinUrl ?? null,
    })
    return { outboxPayload: contact, value: { id } }
  },
})

async function readCompanyName({ localDb, userId, workspaceId }: LocalMutationContext, gid: string | undefined) {
  if (!gid) return null
  const { rows } = await localDb.query<{ company_name: string | null }>(
    `SELECT company_name FROM user_companies
     WHERE global_company_id = $1 AND user_id = $2 AND workspace_id = $3 LIMIT 1`,
    [gid, userId, workspaceId],
  )
  return rows[0]?.company_name ?? null
}
