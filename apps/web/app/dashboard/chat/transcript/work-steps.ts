import type { WorkStep } from '@zenqo/contracts/chat/messages.ts'

export const DEFAULT_ACTIVITY_LABEL = 'Thinking'
export const REVIEWING_ACTIVITY_LABEL = 'Reviewing what I found'

const isWork = ({ kind }: WorkStep) => kind !== 'plan' && kind !== 'answered'
const isReceipt = ({ kind }: WorkStep) => !kind

/** What an answer without text says that it is doing. */
export function activityLabelForSteps(steps: readonly WorkStep[]): string {
  const active = steps.findLast(step => step.state === 'active' && isWork(step))
  if (active) return active.label
  if (steps.some(step => step.state === 'done' && isReceipt(step))) return REVIEWING_ACTIVITY_LABEL
  return steps.find(step => step.kind === 'plan')?.label ?? DEFAULT_ACTIVITY_LABEL
}

export const thoughtsSummary = (steps: readonly WorkStep[]) => ({
  steps: steps.filter(isWork).length,
  elapsedMs: steps.find(step => step.kind === 'answered')?.elapsedMs ?? null,
})

export const formatElapsed = (elapsedMs: number) => `${(Math.max(0, elapsedMs) / 1000).toFixed(1)} s`

/** "3 steps · 2.4 s" */
export function thoughtsOutcome(workSteps: readonly WorkStep[]): string {
  const { steps, elapsedMs } = thoughtsSummary(workSteps)
  const count = `${steps} ${steps === 1 ? 'step' : 'steps'}`
  return elapsedMs === null ? count : `${count} · ${formatElapsed(elapsedMs)}`
}

export const thoughtsFoldLabel = (steps: readonly WorkStep[]) => `Thoughts · ${thoughtsOutcome(steps)}`
