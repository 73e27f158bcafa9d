import type { AdmittedDb } from '../../replication/admitted-db.ts'
import { FEEDBACK_OPERATION, type OutboxOp } from '../queue/outbox-op.ts'
import { type RequestSource, sendRequest } from './request-sender.ts'
import type { SendOutcome } from './send-outcome.ts'

/** Feedback has its own way to the server, and its own rules for when to try again. */
export type FeedbackSender = (db: AdmittedDb, op: OutboxOp) => Promise<SendOutcome>

export interface OutboxSenderOptions extends Omit<RequestSource, 'fence'> {
  db: AdmittedDb
  sendFeedback: FeedbackSender
}

/** Hands each change to the server in its own way. */
export const createOutboxSender =
  ({ db, sendFeedback, ...source }: OutboxSenderOptions) =>
  (op: OutboxOp, signal: AbortSignal): Promise<SendOutcome> =>
    op.op === FEEDBACK_OPERATION ? sendFeedback(db, op) : sendRequest({ ...source, fence: db.admission }, op, signal)
