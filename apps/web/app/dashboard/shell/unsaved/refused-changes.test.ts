import { userId, workspaceId } from '@zenqo/local-db/engine/testing/sample-store.ts'
import { recordConflict } from '@zenqo/local-db/outbox/sending/conflict-log.ts'
import type { Rejection } from '@zenqo/local-db/outbox/sending/send-outcome.ts'
import { makeOp } from '@zenqo/local-db/outbox/queue/outbox-op.ts'
import { enqueueOp } from '@zenqo/local-db/outbox/queue/enqueue-op.ts'
import { openTestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { afterAll, expect, test } from 'vitest'
import { describeRefusals, markRefusalsSeen, unseenRefusalsSql } from './refused-changes.ts'

const mirror = await openTestMirror()
afterAll(() => mirror.close())

let now = 0
async function refuse(op: string, payload: object, code: Rejection['code'], workspace = workspaceId, at = now++) {
  const change = makeOp({ op, payload, workspaceId: workspace })
  await recordConflict(mirror.engine, change, { kind: 'rejected', code, message: 'Error 23503' }, at)
}
const readUnseen = () => mirror.read(unseenRefusalsSql({ userId, workspaceId }))

test('the user hears once of each refused text, and of nothing else', async () => {
  await refuse('note.create', { id: 'n', content: 'Likes tea' }, 'CONFLICT')
  await refuse('note.update', { id: 'n', content: 'Likes  green\ntea' }, 'NOT_FOUND')
  await refuse('mail.archive', { id: 'm' }, 'CONFLICT')
  await refuse('task.delete', { id: 't' }, 'NOT_FOUND')
  await refuse('group.update', { id: 'g', color: '#123456' }, 'NOT_FOUND')
  await refuse('task.create', { id: 'e', title: 'Elsewhere' }, 'CONFLICT', crypto.randomUUID())
  const note = await readUnseen()
  expect(describeRefusals(note)).toEqual({
    title: 'Your note was not saved',
    lines: ['“Likes green tea”: What it belongs to was deleted or changed meanwhile.'],
    text: 'Likes  green\ntea',
  })
  await markRefusalsSeen(mirror.db, note)
  expect(describeRefusals(await readUnseen())).toBeNull()

  await refuse('contact.create', { id: 'c', fullName: 'Ann Lee', workEmail: 'ann@lee.example' }, 'CONFLICT')
  await refuse('group.update', { id: 'g', name: 'Investors' }, 'CONFLICT')
  for (const id of 'xy') await refuse('task.create', { id, title: `Call ${id}${'!'.repeat(80)}` }, 'VALIDATION')
  expect(describeRefusals(await readUnseen())).toEqual({
    title: '4 changes were not saved',
    lines: [
      'Contact “Ann Lee ann@lee.example”: You already have a contact with these details.',
      'Group name “Investors”: Another group already has it.',
      `Reminder “Call x${'!'.repeat(54)}…”: The server could not accept its text.`,
      'And 1 more.',
    ],
    text: `Ann Lee\nann@lee.example\n\nInvestors\n\nCall x${'!'.repeat(80)}\n\nCall y${'!'.repeat(80)}`,
  })
})

test('a refused draft is reported after the next start, since until then its composer does that', async () => {
  await markRefusalsSeen(mirror.db, await readUnseen())
  const draft = { id: 'd', subject: 'Plans', bodyText: 'Dear Ann', bodyHtml: '<p>Dear Ann</p>' }
  await refuse('mail.draftSave', draft, 'VALIDATION', workspaceId, Date.now())
  expect(await readUnseen()).toEqual([])
  await refuse('mail.draftSave', draft, 'VALIDATION')
  expect(describeRefusals(await readUnseen())).toMatchObject({
    title: 'Your draft was not saved',
    text: 'Plans\nDear Ann',
  })
})

test('a replaced text is reported once the change in its place is settled, and not as one that was not saved', async () => {
  await markRefusalsSeen(mirror.db, await readUnseen())
  const edit = makeOp({ op: 'note.update', payload: { id: 'n', content: 'Mine' }, workspaceId })
  await enqueueOp(mirror.engine, edit, { userId, workspaceId, targets: [] })
  const replaced = { ...edit, id: `${edit.id}:1`, payload: { id: 'n', content: 'Theirs' } }
  await recordConflict(mirror.engine, replaced, { code: 'REPLACED' }, now++)
  expect(await readUnseen()).toEqual([])
  await mirror.engine.query('DELETE FROM _outbox')
  expect(describeRefusals(await readUnseen())).toMatchObject({
    title: 'Your edit replaced another one',
    text: 'Theirs',
  })
})
