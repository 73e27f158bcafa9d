import { record } from '@zenqo/contracts/json.ts'
import { readServer } from '@zenqo/hooks/server/call-server.ts'
import { ServerError } from '@zenqo/hooks/server/server-error.ts'
import {
  FEEDBACK_PATH,
  FEEDBACK_RETRY_HEADER,
  feedbackRequestSchema,
} from '@zenqo/local-db/outbox/feedback/feedback-request.ts'
import {
  FEEDBACK_DRAFT_DEADLINE,
  type FeedbackPayload,
  ownsDatabase,
} from '@zenqo/local-db/outbox/feedback/feedback-row.ts'
import type { FeedbackSender } from '@zenqo/local-db/outbox/sending/outbox-sender.ts'
import type { SendOutcome } from '@zenqo/local-db/outbox/sending/send-outcome.ts'
import { DELIVERY_COPY as COPY } from './delivery-copy.ts'

const ASK_AGAIN_AFTER_MS = 60_000

const retryLater = (message: string) => ({ kind: 'transient', message }) as const
const park = (message: string) => ({ ...retryLater(message), park: true })

/** The outbox's delivery step for the feedback row. */
export const sendQueuedFeedback: FeedbackSender = async (db, op) => {
  const payload: FeedbackPayload = record(op.payload) ?? {}
  const { userId } = payload
  if (typeof userId !== 'string' || !(await ownsDatabase(db, userId))) return park(COPY.otherAccount)
  if (payload.draft) return { ...retryLater(COPY.draft), retryAt: FEEDBACK_DRAFT_DEADLINE }
  const request = feedbackRequestSchema.safeParse(payload.request).data
  if (!request) return park(COPY.unreadable)

  const call = {
    body: request,
    scope: { userId, workspaceId: op.workspaceId },
    headers: payload.explicitRetry ? { [FEEDBACK_RETRY_HEADER]: '1' } : {},
  }
  const { status, body } = await readServer(FEEDBACK_PATH, call, readReply).catch(replyOfError)
  // Only the product server answers in JSON: a gateway's error page says nothing about the feedback.
  if (status === null || body === null) return retryLater(COPY.offline)

  const { status: state, deliveryId, error } = record(body) ?? {}
  if (status === 200 && state === 'sent' && typeof deliveryId === 'string' && deliveryId) {
    return { kind: 'success', receipt: { userId, requestId: request.requestId, kind: request.kind, deliveryId } }
  }
  if (status === 202 && state === 'queued') {
    const retryPayload = { ...payload, explicitRetry: false }
    return { ...retryLater(COPY.queued), retryAt: Date.now() + ASK_AGAIN_AFTER_MS, retryPayload }
  }
  return classifyFailure(status, record(error)?.['code'])
}

type Reply = { status: number | null; body: unknown }
const readReply = async (response: Response): Promise<Reply> => ({
  status: response.status,
  body: await response.json(),
})
const replyOfError = (error: unknown): Reply => (error instanceof ServerError ? error : { status: null, body: null })

function classifyFailure(status: number, code: unknown): SendOutcome {
  if (code === 'delivery_expired') return park(COPY.expired)
  if (code === 'delivery_failed') return park(COPY.failed)
  if (status === 401) return { ...retryLater(COPY.otherAccount), retryReason: 'AUTH_REQUIRED' }
  const isRefused = status >= 400 && status < 500 && status !== 429
  return isRefused ? park(COPY.failed) : retryLater(COPY.failed)
}
