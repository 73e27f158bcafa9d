import type { SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { openSessionChannel, type SessionRequest } from './session-channel.ts'

/** How long the other windows have to report that they are there. */
const SESSION_END_ACK_GRACE_MS = 250
/** How long each kind of request waits for the windows that are closing. */
const TIMEOUT_MS = { 'session-prepare-request': 25_000, 'session-end-request': 5000 }

/** Has every other window of the session go to the sign-in. Returns whether none of them has kept data of its own. */
export const broadcastSessionEnded = (identity: SessionIdentity, preserveUnsentChanges = true): Promise<boolean> =>
  coordinateSessionDeparture({
    type: 'session-end-request',
    identity,
    preserveUnsentChanges,
    requestId: crypto.randomUUID(),
  })

/** Returns whether every other window of the session has done what it was asked, without data of its own left. */
export async function coordinateSessionDeparture(
  request: SessionRequest,
  { time = systemTime, windowId }: { time?: Time; windowId?: string } = {},
): Promise<boolean> {
  const closing = new Set<string>()
  let isPreserved = false
  await new Promise<void>(resolve => {
    let isGraceOver = false
    const finishIfNoneIsClosing = () => {
      if (isGraceOver && closing.size === 0) finish()
    }
    const finish = () => {
      grace.cancel()
      deadline.cancel()
      channel.close()
      resolve()
    }
    const channel = openSessionChannel((message, from) => {
      if (message.type !== 'session-end-ack' || message.requestId !== request.requestId) return
      if (message.status === 'closing') closing.add(from)
      else closing.delete(from)
      if (message.status === 'preserved') isPreserved = true
      finishIfNoneIsClosing()
    }, windowId)
    const grace = time.after(SESSION_END_ACK_GRACE_MS, () => {
      isGraceOver = true
      finishIfNoneIsClosing()
    })
    const deadline = time.after(TIMEOUT_MS[request.type], finish)
    channel.post(request)
  })
  return !isPreserved && closing.size === 0
}
