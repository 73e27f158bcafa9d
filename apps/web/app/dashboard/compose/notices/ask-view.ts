import type { AskState, DeskAsk } from '@zenqo/contracts/chat/ask.ts'
import type { AskOutcome } from './desk-asks.ts'

export const DESK_ASK_DONE_HOLD_MS = 2400
const FAILED_HOLD_MS = 2 * DESK_ASK_DONE_HOLD_MS
/** Kinds that the phone shows when the app raised them. */
const PHONE_TAKES: ReadonlySet<string> = new Set(['linkedin_check'])

export type AskPhase = 'asking' | 'working' | 'done' | 'kept' | 'failed'

export interface ShownAsk {
  ask: DeskAsk
  phase: AskPhase
}

/** An answered ask, shown until `until`; null is no limit. */
export interface SettledAsk extends ShownAsk {
  until: number | null
}

const PHASES: Partial<Record<AskState, AskPhase>> = {
  open: 'asking',
  claimed: 'working',
  done: 'done',
  failed: 'failed',
}
export const phaseOfState = (state: AskState): AskPhase | null => PHASES[state] ?? null

const liesAhead = (time: number | null, now: number) => time === null || time > now

interface PickInput {
  asks: readonly DeskAsk[]
  now: number
  chatOnScreen: boolean
  /** The asks that are open in a compose window. */
  editedIds: ReadonlySet<string>
}

function pickAskToShow({ asks, now, chatOnScreen, editedIds }: PickInput): string | null {
  const candidates = asks.filter(ask => !editedIds.has(ask.id) && (chatOnScreen || liesAhead(ask.islandUntil, now)))
  return candidates.toSorted((a, b) => (b.openedAt ?? 0) - (a.openedAt ?? 0))[0]?.id ?? null
}

export function deskAskView({ settled, ...input }: PickInput & { settled: SettledAsk | null }): ShownAsk | null {
  if (settled && liesAhead(settled.until, input.now)) return settled
  const live = input.asks.filter(
    ({ state, expiresAt, origin, kind }) =>
      state === 'open' && liesAhead(expiresAt, input.now) && !(origin === 'app' && PHONE_TAKES.has(kind)),
  )
  const id = pickAskToShow({ ...input, asks: live })
  const ask = live.find(candidate => candidate.id === id)
  return ask ? { ask, phase: 'asking' } : null
}

function settleByState(ask: DeskAsk, now: number, failedHoldMs: number): SettledAsk | null {
  const phase = phaseOfState(ask.state)
  if (!phase || phase === 'asking') return null
  if (phase === 'working') return { ask, phase, until: null }
  return { ask, phase, until: now + (phase === 'failed' ? failedHoldMs : DESK_ASK_DONE_HOLD_MS) }
}

export function settleFromRead(
  current: SettledAsk | null,
  fresh: DeskAsk | 'gone' | null,
  now: number,
): SettledAsk | null {
  if (!fresh) return current
  if (fresh === 'gone') return null
  const next = settleByState(fresh, now, DESK_ASK_DONE_HOLD_MS)
  // A phase that is shown already keeps its time limit.
  return next && next.phase === current?.phase && current.until !== null ? { ...next, until: current.until } : next
}

/** `kept`: the user put the ask aside for later. */
export function settleAnswer(answered: DeskAsk, outcome: AskOutcome, kept: boolean, now: number): SettledAsk | null {
  const ask = outcome.ask ?? answered
  switch (outcome.status) {
    case 'working':
      return { ask, phase: 'working', until: null }
    case 'done':
      return { ask, phase: 'done', until: now + DESK_ASK_DONE_HOLD_MS }
    case 'dismissed':
      return kept ? { ask, phase: 'kept', until: now + DESK_ASK_DONE_HOLD_MS } : null
    case 'failed':
      return outcome.ask
        ? settleByState(ask, now, FAILED_HOLD_MS)
        : { ask, phase: 'failed', until: now + FAILED_HOLD_MS }
  }
}
