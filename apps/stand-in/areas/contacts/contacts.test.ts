import { ContactEditorReadSchema } from '@zenqo/contracts/contact-editing.ts'
import { ProfileAboutResponseSchema } from '@zenqo/contracts/profile-about.ts'
import { expect, test } from 'vitest'
import { serveForTests } from '../../testing/test-server.ts'

const server = serveForTests()
const recordOf = async (response: Response) => ContactEditorReadSchema.parse(await response.json()).data

test('an edit clears, unlinks and places, and its revision is used up', async () => {
  const [linked] = await server.query<{ contact_id: string }>('SELECT contact_id FROM contact_identities LIMIT 1')
  const path = `/api/contacts/${linked!.contact_id}`
  const before = await recordOf(await server.asUser(`GET ${path}`))
  const [removed, ...kept] = before.linkedChannels!
  const edit = {
    expectedRevision: before.revision,
    currentTitle: null,
    locationName: 'london',
    removedIdentityIds: [removed!.identityId],
  }
  const after = await recordOf(await server.asUser(`PATCH ${path}`, edit))
  expect(after).toMatchObject({ currentTitle: null, locationCity: 'London', linkedChannels: kept })
  expect(after.fullName).toBe(before.fullName)
  expect((await server.asUser(`PATCH ${path}`, edit)).status).toBe(409)

  const unplaced = { expectedRevision: after.revision, locationName: 'At sea' }
  expect(await recordOf(await server.asUser(`PATCH ${path}`, unplaced))).toMatchObject({ latitude: null })
})

test('mail from an address stays with its contact, though another address has replaced it', async () => {
  const [mail] = await server.query<{ id: string; address: string }>(
    `SELECT c.id, c.primary_email AS address FROM contacts c JOIN mailbox_messages m ON m.from_contact_id = c.id
     WHERE m.from_email = c.primary_email LIMIT 1`,
  )
  const { revision } = await recordOf(await server.asUser(`GET /api/contacts/${mail!.id}`))
  const moved = { primaryEmail: 'new@home.example', workEmail: 'new@home.example', personalEmail: null }
  const after = await recordOf(
    await server.asUser(`PATCH /api/contacts/${mail!.id}`, { ...moved, expectedRevision: revision }),
  )
  expect(after.linkedChannels).toMatchObject([{ channel: 'email', value: mail!.address }])
})

test('the details of a contact without a catalog profile still list the linked channels', async () => {
  const [linked] = await server.query<{ contact_id: string; identifier: string }>(
    'SELECT contact_id, identifier FROM contact_identities WHERE contact_id IS NOT NULL LIMIT 1',
  )
  await server.query('UPDATE contacts SET global_profile_id = NULL WHERE id = $1', [linked!.contact_id])
  const response = await server.asUser(`GET /api/profile/${linked!.contact_id}/about`)
  const { about } = ProfileAboutResponseSchema.parse(await response.json())
  expect(about?.linkedChannels.map(({ value }) => value)).toContain(linked!.identifier)
})
