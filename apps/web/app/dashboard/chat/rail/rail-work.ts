import type { WorkStep } from '@zenqo/contracts/chat/messages.ts'
import type { AgentChatTurn } from '../../chat-session/turns.ts'
import type { EarlierAsk } from '../transcript/work-stream.tsx'

interface RailWork {
  steps: WorkStep[]
  /** The answer to the question in focus is still streaming. */
  live: boolean
  /** The questions before it that have steps, the most recent first. */
  earlier: EarlierAsk[]
}

const STEP_ORDER: Readonly<Record<string, number>> = { plan: 0, answered: 2 }
const stepOrder = (step: WorkStep) => STEP_ORDER[step.kind ?? ''] ?? 1

/** A question has one plan and one "answered" step, and repeats none of the others. */
const stepKey = ({ kind, label, detail = '' }: WorkStep) =>
  kind === 'plan' || kind === 'answered' ? kind : `${label}\0${detail}`

const isAsk = (turn: AgentChatTurn) => turn.role === 'user'

/** The work steps of the question being read, or of the latest one. Null when the conversation has none. */
export function selectRailWork(turns: readonly AgentChatTurn[], readingTurnId: string | null): RailWork | null {
  const byAsk = stepsByAsk(turns)
  if (byAsk.size === 0) return null
  const stepsOf = (askId: string) =>
    [...(byAsk.get(askId)?.values() ?? [])].toSorted((a, b) => stepOrder(a) - stepOrder(b))

  const readingIndex = turns.findIndex(turn => turn.id === readingTurnId)
  const askBeingRead = turns.slice(0, readingIndex + 1).findLast(isAsk)
  const focus = askBeingRead && byAsk.has(askBeingRead.id) ? askBeingRead : turns.findLast(isAsk)
  const index = focus ? turns.indexOf(focus) : -1
  const nextAsk = turns.findIndex((turn, place) => place > index && isAsk(turn))
  const live = turns.slice(index + 1, nextAsk < 0 ? undefined : nextAsk).some(turn => turn.streaming)
  if (!focus) return { steps: [...byAsk.keys()].flatMap(stepsOf), live, earlier: [] }

  const earlier = turns
    .slice(0, index)
    .filter(turn => isAsk(turn) && byAsk.has(turn.id))
    .map(({ id, text }) => ({ ask: { id, text }, steps: stepsOf(id) }))
  return { steps: stepsOf(focus.id), live, earlier: earlier.toReversed() }
}

function stepsByAsk(turns: readonly AgentChatTurn[]) {
  const askIds = new Set(turns.filter(isAsk).map(turn => turn.id))
  const byAsk = new Map<string, Map<string, WorkStep>>()
  let lastAskId: string | undefined
  for (const turn of turns) {
    if (isAsk(turn)) {
      lastAskId = turn.id
      continue
    }
    for (const step of turn.workSteps) {
      // While a turn streams, its question still has a provisional id that the server's steps don't name.
      const named = step.askMessageId ?? ''
      const askId = askIds.has(named) ? named : (lastAskId ?? named)
      const steps = byAsk.get(askId) ?? new Map<string, WorkStep>()
      byAsk.set(askId, steps)
      if (step.kind === 'answered' || !steps.has(stepKey(step))) steps.set(stepKey(step), step)
    }
  }
  return byAsk
}
