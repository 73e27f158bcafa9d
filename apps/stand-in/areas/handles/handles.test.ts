import { IdentityCorrectionResultSchema, IdentityHandleViewSchema } from '@zenqo/contracts/identity-handles.ts'
import { expect, test } from 'vitest'
import { serveForTests } from '../../testing/test-server.ts'

const server = serveForTests()

const read = async (value: string) =>
  IdentityHandleViewSchema.parse(
    await (await server.asUser(`GET /api/identity/handle?channel=email&value=${value}`)).json(),
  )
const first = async (sql: string) => (await server.query<{ value: string }>(sql))[0]!.value
const probable = () =>
  first("SELECT identifier AS value FROM identity_review_items WHERE kind = 'match' AND channel = 'email'")

test('the sample reaches every outcome', async () => {
  const addresses = {
    contact: await first('SELECT upper(work_email) AS value FROM contacts WHERE NOT is_self AND NOT is_archived'),
    self: server.context.owner.personal.email,
    person: await first("SELECT from_email AS value FROM mailbox_messages WHERE from_email LIKE 'marta.ostrowska@%'"),
    probable: await probable(),
    not_person: 'no-reply@postbox.example',
    unknown: 'nobody@nowhere.example',
  }
  for (const [outcome, address] of Object.entries(addresses)) expect((await read(address)).outcome).toBe(outcome)
})

test('a proposal is confirmed, undone and rejected; a stale revision is refused', async () => {
  const value = await probable()
  const proposed = await read(value)
  const correct = (action: string, expectedRevision: string) =>
    server.asUser('POST /api/identity/handle', { channel: 'email', value, action, expectedRevision })
  const decide = async (action: string, revision: string) =>
    IdentityCorrectionResultSchema.parse(await (await correct(action, revision)).json())

  const confirmed = await decide('confirm', proposed.revision)
  expect(confirmed).toMatchObject({ contactId: proposed.candidates[0]!.contactId, projected: { messages: 1 } })
  const search = await server.asUser(`GET /api/mail/contact-context?contactId=${confirmed.contactId}&limit=50`)
  const mailId = await first(`SELECT id AS value FROM mailbox_messages WHERE from_email = '${value}'`)
  expect(await search.json()).toMatchObject({ ids: expect.arrayContaining([mailId]) })
  expect((await correct('different', proposed.revision)).status).toBe(409)

  const undone = await decide('undo', confirmed.revision)
  expect(undone).toMatchObject({ outcome: 'probable', projected: { messages: 1 } })
  expect((await decide('different', undone.revision)).outcome).toBe('person')
})
