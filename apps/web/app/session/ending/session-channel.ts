import { SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import { z } from 'zod'

// What the windows of one session say to each other when it ends.

const CHANNEL = 'zenqo:session'
/** Names this window, which receives its own messages too. */
const TAB_ID: string = crypto.randomUUID()

const Request = z.object({
  /** The first asks to get ready to leave, the second to leave. */
  type: z.enum(['session-prepare-request', 'session-end-request']),
  identity: SessionIdentity,
  preserveUnsentChanges: z.boolean(),
  requestId: z.string(),
})
export type SessionRequest = z.infer<typeof Request>

/** The sign-out that a window got ready for doesn't happen. */
const Cancellation = z.object({ type: z.literal('session-prepare-cancel'), requestId: z.string() })

const Answer = z.object({
  type: z.literal('session-end-ack'),
  /** "closing": wait for the final answer. "preserved": the window has data that would be lost. */
  status: z.enum(['closing', 'closed', 'preserved']),
  requestId: z.string(),
})

const SessionMessage = z.discriminatedUnion('type', [Request, Cancellation, Answer])
export type SessionMessage = z.infer<typeof SessionMessage>

export interface SessionChannel {
  post(message: SessionMessage): void
  close(): void
}

/** `onMessage` gets the other windows' messages, and an id of the one that sent it. */
export function openSessionChannel(
  onMessage: (message: SessionMessage, from: string) => void,
  windowId = TAB_ID,
): SessionChannel {
  const channel = new BroadcastChannel(CHANNEL)
  channel.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
    const sender = z.object({ from: z.string() }).safeParse(data).data?.from
    const message = SessionMessage.safeParse(data).data
    if (sender !== undefined && sender !== windowId && message) onMessage(message, sender)
  })
  return {
    post: message => channel.postMessage({ ...message, from: windowId }),
    close: () => channel.close(),
  }
}
