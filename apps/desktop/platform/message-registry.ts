import type { HostMessages, MessageSender } from './desktop-shell.ts'

/** The host's side of the messages, and the way in for what pages send. */
export interface MessageRegistry extends HostMessages {
  /** Asks the host as a page's frame does; rejects when no handler is there or when it throws. */
  invoke(sender: MessageSender, channel: string, ...values: unknown[]): Promise<unknown>
  /** Sends the host a message as a page's frame does. */
  send(sender: MessageSender, channel: string, ...values: unknown[]): void
}

export function createMessageRegistry(): MessageRegistry {
  const handlers = new Map<string, Parameters<HostMessages['handle']>[1]>()
  const listeners = new Map<string, Set<Parameters<HostMessages['on']>[1]>>()
  return {
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`Channel "${channel}" already has a handler`)
      handlers.set(channel, handler)
      return () => handlers.delete(channel)
    },
    on(channel, listener) {
      const known = listeners.get(channel) ?? new Set()
      listeners.set(channel, known.add(listener))
      return () => known.delete(listener)
    },
    async invoke(sender, channel, ...values) {
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`No handler for channel "${channel}"`)
      return handler(sender, ...values)
    },
    send(sender, channel, ...values) {
      for (const listener of listeners.get(channel) ?? []) listener(sender, ...values)
    },
  }
}
