import type { ServerCalls } from '../../server/server-calls.ts'
import type { Devlog } from '../../shell/development-log.ts'
import type { KeyValueStore } from '../../shell/storage/key-value-store.ts'
import { classifyReceiptFailure } from '../receipt-disposition.ts'

const OWED_KEY = 'signin:owed'

/** Reports a LinkedIn sign-in on this device to the server once, and retries until it is acknowledged. */
export interface SignInRecord {
  record(): Promise<void>
  /** Sends what is owed. */
  flush(): Promise<void>
  /** The user has disconnected, so nothing is owed any more. */
  clear(): Promise<void>
}

export function createSignInRecord({
  server,
  store,
  devlog,
}: {
  server: Pick<ServerCalls, 'callNative'>
  store: KeyValueStore
  devlog: Devlog
}): SignInRecord {
  let isFlushing = false

  async function flush() {
    if (isFlushing) return
    isFlushing = true
    try {
      if ((await store.get(OWED_KEY)) !== '1') return
      const answer = await server.callNative('/api/capture/signin', { method: 'POST', body: '{}' })
      const disposition = answer.ok ? null : classifyReceiptFailure(answer.error)
      if (disposition?.kind === 'pending') return devlog('[signin] still owed — the next fleet poll retries it')
      await store.set(OWED_KEY, '')
      devlog(disposition ? `[signin] ${disposition.kind} — ${disposition.reason}` : '[signin] sign-in recorded')
    } catch (error) {
      devlog(`[signin] flush threw: ${String(error)}`)
    } finally {
      isFlushing = false
    }
  }

  return {
    flush,
    clear: () => store.set(OWED_KEY, ''),
    async record() {
      try {
        await store.set(OWED_KEY, '1')
      } catch (error) {
        return devlog(`[signin] record failed: ${String(error)}`)
      }
      await flush()
    },
  }
}
