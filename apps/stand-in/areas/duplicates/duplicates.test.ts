import { expect, test } from 'vitest'
import { serveForTests } from '../../testing/test-server.ts'

const server = serveForTests()

async function readItem() {
  const [item] = await server.query<{
    id: string
    revision: string
    status: string
    contact: string
    archived: boolean
  }>(
    `SELECT r.id, r.revision, r.status, c.id AS contact, c.is_archived AS archived FROM identity_review_items AS r
     JOIN contacts AS c ON c.id = (r.candidate_ids ->> 0)::uuid WHERE r.channel = 'whatsapp'`,
  )
  return item!
}

test('archiving closes the review item, and restoring the contact reopens it', async () => {
  const { id, revision, contact: contactId } = await readItem()
  const decision = { clusterId: id, expectedClusterRevision: revision, action: 'archive', contactId }
  await server.asUser('POST /api/identity/review', decision)
  expect(await readItem()).toMatchObject({ status: 'resolved', archived: true })

  await server.asUser('POST /api/identity/archive', { contactId, action: 'restore' })
  expect(await readItem()).toMatchObject({ status: 'open', archived: false })
  expect((await server.asUser('POST /api/identity/review', decision)).status).toBe(409)
})
