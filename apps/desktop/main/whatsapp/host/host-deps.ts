import type { Time } from '@zenqo/contracts/time.ts'
import type { SecretsVault } from '../../shell/storage/secrets-vault.ts'
import type { WhatsAppRuntime } from '../client/runtime.ts'
import type { WhatsAppLogger } from '../logger.ts'
import type { BatchLimits } from '../outbox/pack-batches.ts'
import type { WhatsAppServerClient } from '../server-client.ts'
import type { ReconnectConfig } from '../session/reconnect-policy.ts'

export interface WhatsAppHostDeps {
  vault: SecretsVault
  outboxDir: string
  server: WhatsAppServerClient
  /** The signed-in device. It must not throw. */
  readCredential(): { userId: string } | null
  loadRuntime(): Promise<WhatsAppRuntime>
  /** Resolves to an image data URL. */
  renderQr(text: string): Promise<string>
  logger: WhatsAppLogger
  time: Time
  newPairingId?: () => string
  outboxLimits?: BatchLimits
  sealDelayMs?: number
  highWaterBytes?: number
  lowWaterBytes?: number
  reconnectConfig?: ReconnectConfig
}
