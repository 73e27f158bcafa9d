import type { AdmittedDb } from '../../replication/admitted-db.ts'
import { GROUP_OPERATIONS } from '../groups/group-command.ts'
import { sendGroupCommand } from '../groups/send-group-command.ts'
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
  (op: OutboxOp, signal: AbortSignal): Promise<SendOutcome> => {
    if (op.op === FEEDBACK_OPERATION) return sendFeedback(db, op)
    const send = GROUP_OPERATIONS.includes(op.op) ? sendGroupCommand : sendRequest
    return send({ ...source, fence: db.admission }, op, signal)
  }
