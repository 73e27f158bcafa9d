import { GROUP_FILL_TURNS_SQL } from '@zenqo/local-db/outbox/groups/fill-turns.ts'
import { openTestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { expect, onTestFinished, test } from 'vitest'
import { DONE, events, uuidOf } from '../testing/fixtures.ts'
import { CONVERSATION, createTestChat } from '../testing/test-chat.ts'

const groupId = uuidOf(4)

test('a fill stays pending across a reload, is held by a stop, and stays completed after one', async () => {
  const { db, close } = await openTestMirror()
  onTestFinished(close)
  const scope = db.admission.admission
  const stored = async () => (await db.query(GROUP_FILL_TURNS_SQL, [scope.userId, scope.workspaceId])).rows
  const { server, time, openSession } = createTestChat()

  await (await openSession({ db, scope })).ask(' Founders ', { groupCreation: { groupId } })
  await expect
    .poll(stored)
    .toMatchObject([{ status: 'pending', instruction: ' Founders ', conversationId: CONVERSATION }])
  const chat = await openSession({ db, scope })
  await expect.poll(() => server.posts.length).toBe(2)
  chat.stop()
  await expect.poll(stored).toMatchObject([{ status: 'held' }])

  await time.advance(1)
  await chat.ask('Founders', { groupCreation: { groupId } })
  await expect.poll(() => server.posts.length).toBe(3)
  const call = { type: 'tool-input-available', toolCallId: 'c', toolName: 'take_action', input: {} }
  await server.write(events(call, { type: 'tool-output-available', toolCallId: 'c', output: {} }) + DONE)
  chat.stop()
  await expect.poll(stored).toMatchObject([{ status: 'completed' }])
  await expect.poll(() => chat.getState().groupFillTurns[groupId]?.status).toBe('completed')
})
