import { z } from 'zod'

/** How a window that comes into view gets the lead from another. `from` and `to` name windows. */
export type HandoffMessage = z.infer<typeof handoffMessageSchema>
const handoffMessageSchema = z.discriminatedUnion('kind', [
  /** "I am in view: let me lead." */
  z.object({ kind: z.literal('claim'), from: z.string() }),
  /** "`to` will lead. I am winding up." */
  z.object({ kind: z.literal('ack'), from: z.string(), to: z.string() }),
  /** "I am done: `to` can take the lock." */
  z.object({ kind: z.literal('ready'), from: z.string(), to: z.string() }),
])

export interface HandoffChannel {
  post(message: HandoffMessage): void
  close(): void
}

export function openHandoffChannel(name: string, onMessage: (message: HandoffMessage) => void): HandoffChannel {
  const channel = new BroadcastChannel(`${name}:handoff`)
  channel.addEventListener('message', ({ data }) => {
    const { data: message } = handoffMessageSchema.safeParse(data)
    if (message) onMessage(message)
  })
  return {
    post: message => channel.postMessage(message),
    close: () => channel.close(),
  }
}
