import type { WorkStep } from '@zenqo/contracts/chat/messages.ts'
import { expect, test } from 'vitest'
import { activityLabelForSteps, thoughtsFoldLabel } from './work-steps.ts'

const plan: WorkStep = { id: '1', label: 'Plan', state: 'active', kind: 'plan' }
const done: WorkStep = { id: '2', label: 'Searched', state: 'done' }
const active: WorkStep = { id: '3', label: 'Reading', state: 'active' }
const answered: WorkStep = { id: '4', label: 'Answered', state: 'done', kind: 'answered', elapsedMs: 1234 }

test.each([
  [[], 'Thinking', 'Thoughts · 0 steps'],
  [[plan, answered], 'Plan', 'Thoughts · 0 steps · 1.2 s'],
  [[plan, done], 'Reviewing what I found', 'Thoughts · 1 step'],
  [[plan, active, done], 'Reading', 'Thoughts · 2 steps'],
])('labels of steps %#', (steps, activity, fold) => {
  expect([activityLabelForSteps(steps), thoughtsFoldLabel(steps)]).toEqual([activity, fold])
})
