import type { AreaContext } from '../../area.ts'
import type { Asking, Turn } from './turn.ts'

/** How one question is answered. */
export interface Play<AnyTurn extends Turn> {
  /** The label of the first step. */
  plan: string
  /** While it gives false the turn gets 202, and nothing is saved. It may throw an `HttpError` to refuse the turn. */
  isReady?(asking: Asking & { server: AreaContext }): boolean | Promise<boolean>
  answer(turn: AnyTurn): Promise<void>
}

/** A row of the agent's table: the play for a question that it understands, else null. */
export type Rule<AnyTurn extends Turn> = (asking: Asking) => Play<AnyTurn> | null

/** The question on one line, with plain quotes and without its closing punctuation. */
export const wordsOf = (text: string) =>
  text
    .replace(/\s+/g, ' ')
    .replaceAll('’', "'")
    .replace(/^ ?(please )?/i, '')
    .replace(/[ ?.!]{1,8}$/, '')

/** A rule for the questions that fit `pattern`. `answer` gets the pattern's groups; one that took no part is empty. */
export const rule =
  <AnyTurn extends Turn = Turn>(
    pattern: RegExp,
    plan: string,
    answer: (turn: AnyTurn, ...groups: string[]) => Promise<void>,
  ): Rule<AnyTurn> =>
  ({ text }) => {
    const match = pattern.exec(wordsOf(text))
    const groups = match?.slice(1).map((group: string | undefined) => group ?? '')
    return groups ? { plan, answer: turn => answer(turn, ...groups) } : null
  }

export function firstFit<AnyTurn extends Turn>(rules: readonly Rule<AnyTurn>[], asking: Asking) {
  for (const tryRule of rules) {
    const play = tryRule(asking)
    if (play) return play
  }
  return null
}

export async function playAnswer<AnyTurn extends Turn>(turn: AnyTurn, play: Play<AnyTurn>, elapsedMs: () => number) {
  turn.step({ kind: 'plan', label: play.plan, state: 'done' })
  await play.answer(turn)
  turn.step({ kind: 'answered', label: 'Answered', state: 'done', elapsedMs: elapsedMs() })
}
