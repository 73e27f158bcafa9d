import type { Time } from '@zenqo/contracts/time.ts'
import { runtimeFromModule } from './runtime-from-module.ts'
import type { WhatsAppRuntime } from './runtime.ts'

let loading: Promise<WhatsAppRuntime> | null = null

/** Loads the client on first use: it takes about 60 MB and up to a second. After a failure the next call retries. */
export function loadWhatsAppRuntime(time: Time): Promise<WhatsAppRuntime> {
  loading ??= import('baileys')
    .then(client => runtimeFromModule(client, time))
    .catch(error => {
      loading = null
      throw error
    })
  return loading
}
