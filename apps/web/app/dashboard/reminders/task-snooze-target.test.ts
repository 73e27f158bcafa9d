import { expect, test } from 'vitest'
import { taskSnoozeTarget } from './task-snooze-target.ts'

const TASK = { title: null, description: null, priority: 'none', completed: false, dueAt: null, mentions: [] }

test.each([
  [{}, null],
  [{ description: `\n ${'x'.repeat(120)}\nmore` }, 'x'.repeat(120)],
  [{ description: 'x'.repeat(121), dueAt: '2026-03-05T02:00:00Z' }, `${'x'.repeat(117)}…`],
  [{ description: ' ', dueAt: '2026-03-05T02:00:00Z', priority: 'high' }, 'Due Mar 4 · high'],
])('the preview of task %#', (fields, sourcePreview) => {
  const target = taskSnoozeTarget('id', { ...TASK, ...fields }, 'America/New_York')
  expect(target).toMatchObject({ sourceTitle: '(untitled)', sourcePreview })
})
