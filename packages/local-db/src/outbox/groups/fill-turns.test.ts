/*
 * Takes one group through accepted and refused writes and reads the table once at the end, so a
 * refused write that left a trace would show in the final row.
 */
import { expect, test } from 'vitest'
import { openTestMirror } from '../../replication/testing/open-test-mirror.ts'
import { GROUP_FILL_TURNS_SQL, type GroupFillTurn, saveGroupFillTurn, updateGroupFillTurn } from './fill-turns.ts'

test('a group keeps its newest turn, and only that one can change', async () => {
  const { db, close } = await openTestMirror()
  const { admission: scope } = db.admission
  const turn = (turnId: string, startedAt: number): GroupFillTurn => ({
    groupId: 'g',
    turnId,
    instruction: 'Everybody in Paris',
    startedAt,
    conversationId: null,
    status: 'pending',
    error: null,
  })
  const read = async () => (await db.query(GROUP_FILL_TURNS_SQL, [scope.userId, scope.workspaceId])).rows
  expect(await saveGroupFillTurn(db, scope, turn('a', 1))).toBe(true)
  expect(await saveGroupFillTurn(db, scope, { ...turn('b', 2), error: 'x' })).toBe(true)
  // It started earlier than "b" and has another turn id, so neither condition for replacing holds.
  expect(await saveGroupFillTurn(db, scope, turn('a', 1))).toBe(false)
  // The start is new enough; only the owner check stops this one.
  expect(await saveGroupFillTurn(db, { ...scope, userId: scope.workspaceId }, turn('c', 3))).toBe(false)
  await updateGroupFillTurn(db, scope, 'g', 'a', { status: 'failed' })
  // An explicit null clears the "x", because the presence of the key decides.
  await updateGroupFillTurn(db, scope, 'g', 'b', { status: 'completed', error: null })
  // The turn is already completed, not pending, so "k" must not appear.
  await updateGroupFillTurn(db, scope, 'g', 'b', { status: 'held', conversationId: 'k' }, 'pending')
  await updateGroupFillTurn(db, scope, 'g', 'b', { conversationId: 'c' })
  const stored = {
    ...turn('b', 2),
    status: 'completed',
    conversationId: 'c',
    observation: null,
    verificationError: null,
  }
  expect(await read()).toEqual([stored])
  await close()
})
