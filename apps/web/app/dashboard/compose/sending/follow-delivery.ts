import { sendStatusSchema } from '@zenqo/contracts/chat/approval.ts'
import { sleep, type Time } from '@zenqo/contracts/time.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { sendStatusPath } from '../server/paths.ts'

const POLL_INTERVAL_MS = 2000
const MAX_POLLS = 60
const NOT_SENT = 'Your mail was not sent.'

/** Follows a mail that the server has queued. Returns what to tell the user if its delivery fails. */
export async function followDelivery(scheduledEmailId: string, time: Time): Promise<string | null> {
  for (let polls = 0; polls < MAX_POLLS; polls++) {
    await sleep(time, POLL_INTERVAL_MS)
    const path = sendStatusPath(scheduledEmailId)
    const answer = await callServer(path, { schema: sendStatusSchema }).catch(() => null)
    if (answer?.status === 'failed') return [NOT_SENT, answer.failureReason].filter(Boolean).join(' ')
    if (answer && answer.status !== 'queued' && answer.status !== 'sending') return null
  }
  return null
}
