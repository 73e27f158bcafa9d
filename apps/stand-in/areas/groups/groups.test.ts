import { groupContextSchema } from '@zenqo/contracts/group-context.ts'
import { REPLICATION_SCHEMA_EPOCH } from '@zenqo/local-db/schema/replication-registry.ts'
import { expect, test } from 'vitest'
import { serveForTests } from '../../testing/test-server.ts'

const server = serveForTests()
const newId = () => crypto.randomUUID()

async function change(name: string, payload: object) {
  const epoch = String(REPLICATION_SCHEMA_EPOCH)
  const headers = { 'x-idempotency-key': newId(), 'accept-schema-version': epoch, 'x-zenqo-data-schema': epoch }
  const { workspaceId } = server.context.owner
  expect((await server.asUser(`POST /api/sync/${name}`, { payload, workspaceId }, headers)).status).toBe(200)
}

test('only drafts that never had a member are discarded', async () => {
  const [first, filled, memberId] = [newId(), newId(), newId()]
  await change('group.create', { id: first, name: 'Test first', draft: true })
  await change('group.create', { id: newId(), name: 'Test second', draft: true })
  await change('group.create', { id: newId(), name: 'Test plain' })
  await change('group.create', { id: newId(), name: 'Test plain', draft: true })
  await change('group.create', { id: filled, name: 'Test emptied', draft: true })
  await change('group.addMember', { id: memberId, listId: filled, memberType: 'domain', domain: 'a.example' })
  await change('group.removeMember', { memberId })
  async function discard(query: string) {
    await server.asUser(`POST /api/groups/drafts${query}`)
    const rows = await server.query<{ name: string }>(
      "SELECT name FROM contact_lists WHERE name LIKE 'Test%' ORDER BY name",
    )
    return rows.map(({ name }) => name)
  }
  expect(await discard(`?groupId=${first}`)).toEqual(['Test emptied', 'Test plain', 'Test second'])
  expect(await discard('')).toEqual(['Test emptied', 'Test plain'])
})

test('a suggestion can be taken, and is then no longer offered', async () => {
  const suggestions = async () =>
    groupContextSchema.parse(await (await server.asUser('GET /api/groups/context')).json()).clusters
  const { key, name, contactIds } = (await suggestions()).at(-1)!
  const members = contactIds.map(contactId => ({ id: newId(), contactId }))
  await change('group.createFromCluster', { id: newId(), name, clusterKey: key, members })
  expect((await suggestions()).map(cluster => cluster.key)).not.toContain(key)
})
