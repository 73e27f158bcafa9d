import { sendStatusSchema } from '@zenqo/contracts/chat/approval.ts'
import { sleep, type Time } from '@zenqo/contracts/time.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { sendStatusPath } from '../server/paths.ts'

const POLL_INTERVAL_MS = 2000
const MAX_POLLS = 60
const NOT_SENT = 'Your mail was not sent.'

/**
 * Asks what became of a mail that the server has queued. `failure` is what to tell the user if it was not delivered. Null
 * while it is on its way, or the server doesn't answer.
 */
export async function readOutcome(scheduledEmailId: string): Promise<{ failure: string | null } | null> {
  const answer = await callServer(sendStatusPath(scheduledEmailId), { schema: sendStatusSchema }).catch(() => null)
  if (!answer || answer.status === 'queued' || answer.status === 'sending') return null
  return { failure: answer.status === 'failed' ? [NOT_SENT, answer.failureReason].filter(Boolean).join(' ') : null }
}

/** Follows a mail that is being sent now. Returns what to tell the user if its delivery fails. */
export async function followDelivery(scheduledEmailId: string, time: Time): Promise<string | null> {
  for (let polls = 0; polls < MAX_POLLS; polls++) {
    await sleep(time, POLL_INTERVAL_MS)
    const outcome = await readOutcome(scheduledEmailId)
    if (outcome) return outcome.failure
  }
  return null
}
