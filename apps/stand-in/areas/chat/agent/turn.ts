import type { ChatTurnStopReason } from '@zenqo/contracts/chat/stop-reasons.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { Sql } from '@zenqo/local-db/schema/sql.ts'
import type { AreaContext } from '../../area.ts'
import type { Input } from '../../inputs/inputs.ts'
import type { AnswerWriter } from '../turns/answer-writer.ts'
import type { TurnRequest } from '../turns/turn-request.ts'

/** What was asked, and the rows to answer from. */
export interface Asking {
  request: TurnRequest
  account: AccountScope
  text: string
  inputs: Input[]
  now: number
  timezone: string
  query<Row>(query: Sql<Row>): Promise<Row[]>
}

/** All that a rule needs which only reads. The sample's conversations are made with this alone. */
export interface Turn extends Asking, AnswerWriter {}

/** A turn on a running server. */
export interface LiveTurn extends Turn {
  server: AreaContext
  conversationId: string
  /** Aborts when the turn is stopped. */
  signal: AbortSignal
  stop(reason: ChatTurnStopReason): never
  /** Ends the client's stream without its end marker, while the turn goes on. */
  cutStream(): void
  /** Reports work that goes on after the turn. */
  leaveOpen(ending: 'completed' | 'failed', afterMs: number): void
  /**
   * Ends the stream so that the client's device can do something, and goes on in a new stream once `resumed` resolves.
   * Until then a repeated post gets the ended stream again. The route that resumes the turn finds it in `runningTurns`,
   * and returns its `response()` once `isHandedOver` is false.
   */
  handOver<Value>(resumed: Promise<Value>): Promise<Value>
}
