import { expect, test } from 'vitest'
import { openTaskLink } from './task-link.ts'
import { byTime, tabOfTask } from './task-tabs.ts'

const at = (hour: number) => new Date(Date.UTC(2026, 0, 5, hour)).toISOString()
const NOW = Date.parse(at(12))
const task = { id: 'a', completed: false, status: 'todo', dueAt: null, syncVersion: 3 }
const snoozed = new Set(['snoozed'])

test.each([
  [{ dueAt: at(12) }, 'active'],
  [{ status: 'waiting' }, 'waiting'],
  [{ status: 'waiting', dueAt: at(13) }, 'snoozed'],
  [{ status: 'cancelled', id: 'snoozed' }, 'completed'],
  [{ id: 'snoozed' }, null],
])('a task with %j is in the tab %s', (fields, tab) => {
  expect(tabOfTask({ ...task, ...fields }, snoozed, NOW)).toBe(tab)
})

test('wakes go before the first task that is due no earlier, and an undated task is due now', () => {
  const merged = byTime([{ dueAt: at(9) }, { dueAt: null }], [{ at: at(9) }, { at: at(11) }, { at: at(13) }], NOW)
  expect(merged.map(({ kind }) => kind)).toEqual(['wake', 'task', 'wake', 'task', 'wake'])
})

test.each([
  ['2', true],
  ['3', false],
  ['0', false],
  ['x', false],
  [null, false],
])('a link with revision %j warns: %s', (revision, warns) => {
  expect(openTaskLink(task, revision, snoozed, NOW).notice !== null).toBe(warns)
})
