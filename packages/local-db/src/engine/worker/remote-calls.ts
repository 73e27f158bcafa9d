/*
 * Matches answers to calls by a random callId: start stores the promise's two callbacks, and
 * settle or failAll takes them out again, so a call ends once.
 */
import { errorFrom, type TabMessage } from './messages.ts'

interface PendingCall {
  resolve(result: unknown): void
  reject(error: Error): void
}

/** Calls that wait for the owner's answer. They have no time limit: they end when the owner or the window does. */
export function createRemoteCalls() {
  const pending = new Map<string, PendingCall>()
  return {
    start(method: string, args: unknown[], post: (message: TabMessage) => void): Promise<unknown> {
      return new Promise((resolve, reject) => {
        const callId = crypto.randomUUID()
        // If posting throws, for instance on an argument that can't be cloned, the promise rejects
        // and no entry is left behind.
        post({ type: 'rpc-call', callId, method, args })
        pending.set(callId, { resolve, reject })
      })
    },
    settle(message: TabMessage) {
      if (!('callId' in message) || message.type === 'rpc-call') return
      // An answer that comes after failAll finds no entry and is dropped.
      const call = pending.get(message.callId)
      pending.delete(message.callId)
      if (message.type === 'rpc-return') call?.resolve(message.result)
      else call?.reject(errorFrom(message.error ?? {}, { message: 'Invalid worker reply' }))
    },
    failAll(error: Error) {
      const calls = [...pending.values()]
      pending.clear()
      for (const call of calls) call.reject(error)
    },
  }
}
