/*
 * Runs the undo of a group receipt against a real test mirror, with answers made up in place of
 * the server's. The mirror is shared by the tests, so its two group tables are emptied and filled
 * again before each one. Every test goes through the same helper and then counts the memberships
 * that are left, since a failed undo must not touch the mirror.
 */
import type { MutationReceipt } from '@zenqo/contracts/chat/mutation-receipt.ts'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { openTestMirror, type TestMirror } from '../../replication/testing/open-test-mirror.ts'
import { undoGroupReceipt } from './undo-receipt.ts'

/**
 * Pads to the twelve digits of a UUID's last part: 3 gives 00000000-0000-4000-8000-000000000003.
 */
const id = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`
const [receiptId, group, other, member, missing] = [id(1), id(2), id(3), id(4), id(5)]

let mirror: TestMirror
beforeAll(async () => {
  mirror = await openTestMirror()
})
afterAll(() => mirror.close())
beforeEach(async () => {
  const { userId, workspaceId } = mirror.db.admission.admission
  await mirror.engine.exec(`
    DELETE FROM contact_list_members;
    DELETE FROM contact_lists;
    INSERT INTO contact_lists (id, user_id, workspace_id, name) VALUES ('${group}', '${userId}', '${workspaceId}', 'Crew');
    INSERT INTO contact_list_members (id, list_id, user_id, workspace_id, contact_id)
      VALUES ('${member}', '${group}', '${userId}', '${workspaceId}', '${id(9)}');`)
})

const receiptOf = (status: 'applied' | 'undone'): MutationReceipt => ({
  version: 1,
  kind: 'mutation_receipt',
  receiptId,
  action: 'group.add_members',
  status,
  subject: { type: 'group', id: group, label: 'Crew' },
  items: [{ itemId: id(6), entity: { type: 'contact', id: id(9), label: 'Ann' }, status }],
  capabilities: [],
})

async function undo(changes: object = {}, { isCurrent = (): boolean => true, status = 200 } = {}) {
  const { userId, workspaceId } = mirror.db.admission.admission
  // The second membership isn't in the mirror: an answer may name rows that were never delivered
  // here.
  const removedGroupMemberships = [member, missing].map(memberId => ({ memberId, groupId: group }))
  // The changes are spread last, so that a case can spoil one field and leave the others valid.
  const localEffects = { version: 1, receiptId, userId, workspaceId, removedGroupMemberships, ...changes }
  const body = { ok: status === 200, message: 'Too late', receipt: receiptOf('undone'), localEffects }
  const owner = { userId, workspaceId, db: mirror.db, isCurrent }
  // The body of the 502 isn't JSON, so it can't be parsed and counts as no answer at all.
  const request = async () =>
    status === 502 ? new Response('network error', { status }) : Response.json(body, { status })
  return undoGroupReceipt(receiptOf('applied'), { scope: 'all' }, owner, request)
}
/**
 * No columns are selected, as only the row count matters.
 */
const membersLeft = async () => (await mirror.db.query('SELECT FROM contact_list_members')).rowCount

test('who was added by the assistant leaves the group at once', async () => {
  expect(await undo()).toMatchObject({ status: 'undone' })
  expect(await membersLeft()).toBe(0)
})

// The last case fails before the request is sent, because the account is checked first. The
// refusal is the one case whose text comes from the answer itself.
test.each([
  ['an answer about another group', { removedGroupMemberships: [{ memberId: member, groupId: other }] }, {}, /verify/],
  ["somebody else's answer", { userId: other }, {}, /verify/],
  ['a refusal', {}, { status: 409 }, /^Too late$/],
  ['a lost connection', {}, { status: 502 }, /verify/],
  ['an account that was left', {}, { isCurrent: () => false }, /account changed/],
])('%s removes nobody', async (_name, changes, circumstances, message) => {
  await expect(undo(changes, circumstances)).rejects.toThrow(message)
  expect(await membersLeft()).toBe(1)
})
