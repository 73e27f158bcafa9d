/*
 * Tests changes to groups from a client window through the outbox to the server and back into the
 * mirror. All tests share one database, server, mirror and leading window, so rows of earlier
 * tests remain, and each test uses its own group name beginning with "Test". Several stop the
 * server to let changes pile up, alter the server's data directly, then start it, wake the window
 * and wait for an empty outbox. After that they compare who is in the groups on both sides.
 */
import { mutationReceiptSchema } from '@zenqo/contracts/chat/mutation-receipt.ts'
import { undoGroupReceipt } from '@zenqo/local-db/outbox/groups/undo-receipt.ts'
import { operations } from '@zenqo/local-db/outbox/operations/catalogue.ts'
import { requestAcquisition } from '@zenqo/local-db/replication/asking/request-acquisition.ts'
import { openTestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openServerDatabase, type ServerDatabase } from '../database/server-database.ts'
import { openClientWindow } from '../testing/client-window.ts'
import { account, ORIGIN, startStoppableServer } from '../testing/stoppable-server.ts'

const { groupCreate, groupAddMember, groupDelete, groupRemoveMember, groupUpdate } = operations
let database: ServerDatabase
let server: Awaited<ReturnType<typeof startStoppableServer>>
let mirror: Awaited<ReturnType<typeof openTestMirror>>
let client: ReturnType<typeof openClientWindow>
let stop: () => Promise<void>
let people: string[]
/**
 * Awaited before each request of the window goes out, so a test can hold a request back or look at
 * the mirror at that moment. A test that replaces it must put the empty one back for those that
 * follow.
 */
let beforeRequest = async (_url: string) => {}

beforeAll(async () => {
  ;[database, mirror] = await Promise.all([openServerDatabase(), openTestMirror({ admission: account })])
  server = await startStoppableServer(database)
  client = openClientWindow({
    db: mirror.db,
    dbName: 'groups',
    // The variable is read at each request, so a hook set later works without opening another
    // window.
    request: (url, init) => beforeRequest(url).then(() => server.request(url, init)),
  })
  stop = client.lead()
  // The mirror must hold these tables first: the people below are read from it, not from the
  // server.
  for (const table of ['contacts', 'contact_lists', 'contact_list_members']) {
    await requestAcquisition(client.db, table, { kind: 'page' })
  }
  // Sorted by id, so that lists written in the order of these people match the order of the
  // members query.
  const { rows } = await client.db.query<{ id: string }>('SELECT id FROM contacts ORDER BY id LIMIT 3')
  people = rows.map(({ id }) => id)
})
// The window stops leading and closes before the server and databases that it uses go away.
afterAll(async () => {
  await stop()
  client.close()
  await server.stop()
  await Promise.all([database.close(), mirror.close()])
})

/**
 * Limited to the three people and the names of these tests, so the groups of the sample data don't
 * matter. The fixed order lets the results of both sides be compared as they are.
 */
const MEMBERS_SQL = `
  SELECT name, contact_id FROM contact_lists AS list JOIN contact_list_members ON list_id = list.id
  WHERE contact_id = ANY ($1::uuid[]) AND name LIKE 'Test%' ORDER BY name, contact_id`
const membersHere = async () => (await client.db.query(MEMBERS_SQL, [people])).rows
const membersThere = async () => (await database.read(reader => reader.query(MEMBERS_SQL, [people]))).rows
/**
 * An empty outbox means that nothing waits, not that all was accepted: a refused change leaves it
 * too, and is then found in _conflict_log. Reading last_error makes a timeout show what held a
 * change up.
 */
const untilSettled = () =>
  vi.waitFor(async () => expect((await client.db.query('SELECT op, last_error FROM _outbox')).rows).toEqual([]), 20_000)

async function create(name: string) {
  const created = await client.act(groupCreate).invoke({ id: crypto.randomUUID(), name })
  if (!created.ok) throw created.error
  return created.data.id
}
const add = (listId: string, contactId: string) => ({
  id: crypto.randomUUID(),
  listId,
  memberType: 'contact' as const,
  contactId,
})

test('who is added to a brand-new group lands in it, though the server has another group in its place', async () => {
  const known = crypto.randomUUID()
  await database.write(transaction =>
    transaction.query('INSERT INTO contact_lists (id, user_id, workspace_id, name) VALUES ($1, $2, $3, $4)', [
      known,
      account.userId,
      account.workspaceId,
      'Test friends',
    ]),
  )
  const [ann, ben] = people as [string, string]
  // With the server stopped, the four changes below wait together, all naming the id made here and
  // not the one that the server knows.
  await server.stop()
  const id = await create('Test friends')
  await client.act(groupAddMember).invoke(add(id, ann))
  const second = add(id, ben)
  await client.act(groupAddMember).invoke(second)
  await client.act(groupUpdate).invoke({ id, color: '#123456' })
  await server.start()
  client.wake()
  await untilSettled()
  const expected = [ann, ben].map(contact_id => ({ name: 'Test friends', contact_id }))
  expect(await membersThere()).toEqual(expected)
  // The outbox can be empty before the mirror has the server's rows, hence the wait.
  await vi.waitFor(async () => expect(await membersHere()).toEqual(expected))
  const { rows } = await client.db.query("SELECT id, color FROM contact_lists WHERE name = 'Test friends'")
  // One group is left, under the server's id. Its colour comes from an update that named the other
  // id, so waiting changes have followed the group to its new id.
  expect(rows).toEqual([{ id: known, color: '#123456' }])

  // Still names the group by the id it was created with, as a screen opened earlier might. The
  // removal has to find the member all the same.
  await client.act(groupRemoveMember).invoke({ memberId: second.id, selector: { listId: id, contactId: ben } })
  await untilSettled()
  expect(await membersThere()).toEqual([{ name: 'Test friends', contact_id: ann }])
  expect(await membersHere()).toEqual(await membersThere())
})

test('nobody stays in a group that is gone on the server', async () => {
  const id = await create('Test crew')
  await untilSettled()
  // The group has reached the server by now. Only the addition waits while the group is deleted
  // there.
  await server.stop()
  await client.act(groupAddMember).invoke(add(id, people[2]!))
  await database.write(transaction => transaction.query('DELETE FROM contact_lists WHERE id = $1', [id]))
  await server.start()
  client.wake()
  await untilSettled()
  // Expects exactly one entry, so no earlier test may leave a conflict behind.
  expect((await client.db.query('SELECT op FROM _conflict_log')).rows).toEqual([{ op: 'group.addMember' }])
  // SELECT without columns returns an empty object for each match, so an empty list means that no
  // row is there.
  expect((await client.db.query('SELECT FROM contact_list_members WHERE list_id = $1', [id])).rows).toEqual([])
  expect((await client.db.query('SELECT FROM contact_lists WHERE id = $1', [id])).rows).toEqual([])
})

test('whom the assistant added, the user can take out again', async () => {
  const id = await create('Test guests')
  const member = add(id, people[1]!)
  await client.act(groupAddMember).invoke(member)
  await untilSettled()
  const subject = { type: 'group', id, label: 'Test guests' }
  const receiptId = crypto.randomUUID()
  await database.write(async transaction => {
    // The conversation that led to it is none of this test's business.
    await transaction.exec('SET LOCAL session_replication_role = replica')
    // Under the replica role foreign keys go unchecked, until the transaction ends and SET LOCAL
    // with it. The WITH clause passes the receipt's generated id on to its item, which holds the
    // action that undoes the addition.
    await transaction.query(
      `WITH receipt AS (
         INSERT INTO agent_action_receipts (public_id, user_id, workspace_id, agent_tool_call_id, action_key, subject)
         VALUES ($1, $2, $3, $1, 'group.add_members', $4) RETURNING id
       )
       INSERT INTO agent_action_receipt_items (receipt_id, entity, status, inverse_action, inverse_params)
       SELECT id, $5, 'applied', 'group.removeMember', $6 FROM receipt`,
      [
        receiptId,
        account.userId,
        account.workspaceId,
        JSON.stringify(subject),
        JSON.stringify({ type: 'contact', id: member.contactId, label: 'Ben' }),
        JSON.stringify({ memberId: member.id }),
      ],
    )
  })
  // Has the id of the receipt stored above but no items; what to undo is written only in the
  // server's row.
  const receipt = mutationReceiptSchema.parse({
    version: 1,
    kind: 'mutation_receipt',
    receiptId,
    action: 'group.add_members',
    status: 'applied',
    subject,
    items: [],
    capabilities: ['undo_all'],
  })
  const owner = { ...account, db: client.db, isCurrent: () => true }
  const request = (url: string, init: RequestInit) => server.request(ORIGIN + url, init)
  expect(await undoGroupReceipt(receipt, { scope: 'all' }, owner, request)).toMatchObject({ status: 'undone' })
  const isLeft = 'SELECT FROM contact_list_members WHERE list_id = $1'
  // Read without waiting, so the member must be gone from the mirror as soon as the undo resolves.
  expect((await client.db.query(isLeft, [id])).rows).toEqual([])
  expect((await database.read(reader => reader.query(isLeft, [id]))).rows).toEqual([])
})

test('a person added while a replaced group is read again shows in it before the addition settles', async () => {
  const known = crypto.randomUUID()
  await database.write(transaction =>
    transaction.query('INSERT INTO contact_lists (id, user_id, workspace_id, name) VALUES ($1, $2, $3, $4)', [
      known,
      account.userId,
      account.workspaceId,
      'Test twins',
    ]),
  )
  const id = crypto.randomUUID()
  const member = add(id, people[0]!)
  let adding: Promise<unknown> | null = null
  // Settles with the rows that the mirror shows just before the addition is sent. Later attempts
  // to send it can't change the result.
  const shownWhenSent = new Promise(resolve => {
    beforeRequest = async url => {
      if (url.includes('/contact_lists') && url.includes('subset__')) {
        // Holds back the reading of the groups until the person has been added locally, which puts
        // the addition in the middle of the replacement. With ??= it is made once, however many
        // such requests come.
        await (adding ??= client.act(groupAddMember).invoke(member))
      }
      if (!url.endsWith('group.addMember')) return
      const { rows } = await client.db.query('SELECT list_id FROM contact_list_members WHERE id = $1', [member.id])
      resolve(rows)
    }
  })
  await client.act(groupCreate).invoke({ id, name: 'Test twins' })
  // The member was added under the new id, yet its row must already point to the server's group.
  expect(await shownWhenSent).toEqual([{ list_id: known }])
  beforeRequest = async () => {}
  await untilSettled()
})

test('a new group that is deleted before it is sent takes no namesake with people in it along', async () => {
  const [ann, ben] = people as [string, string]
  const known = crypto.randomUUID()
  await database.write(async transaction => {
    const owner = [known, account.userId, account.workspaceId]
    await transaction.query(
      "INSERT INTO contact_lists (id, user_id, workspace_id, name) VALUES ($1, $2, $3, 'Test rowing')",
      owner,
    )
    await transaction.query(
      `INSERT INTO contact_list_members (id, list_id, user_id, workspace_id, member_type, contact_id)
       VALUES (gen_random_uuid(), $1, $2, $3, 'contact', $4)`,
      [...owner, ann],
    )
  })
  // Creating, adding and deleting all wait in the outbox, so the group is gone here before the
  // server hears of it.
  await server.stop()
  const id = await create('Test rowing')
  await client.act(groupAddMember).invoke(add(id, ben))
  await client.act(groupDelete).invoke({ id })
  await server.start()
  client.wake()
  await untilSettled()
  const rowing = { name: 'Test rowing', contact_id: ann }
  // Members of earlier tests are still there, so this looks for single rows and not for an exact
  // list. Ann must have stayed in the server's group, and Ben must not have got into it.
  expect(await membersThere()).toContainEqual(rowing)
  expect(await membersThere()).not.toContainEqual({ ...rowing, contact_id: ben })
  await vi.waitFor(async () => expect(await membersHere()).toEqual(await membersThere()))
})
