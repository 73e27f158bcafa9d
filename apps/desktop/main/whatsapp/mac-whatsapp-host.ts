/*
 * Assembles the WhatsApp host from the vault, transport, clock and log that its caller owns.
 * Credentials and the client runtime go in as functions, so nothing is read or loaded while
 * `createMacWhatsAppHost` prepares them; the host and the server client share one way to read the
 * credential.
 */
import { join } from 'node:path'
import type { Time } from '@zenqo/contracts/time.ts'
import type { ServerTransport } from '../server/transport.ts'
import { readStoredDeviceCredential } from '../shell/credential/stored-credential.ts'
import type { Devlog } from '../shell/development-log.ts'
import type { SecretsVault } from '../shell/storage/secrets-vault.ts'
import { loadWhatsAppRuntime } from './client/load-runtime.ts'
import { createWhatsAppHost, type WhatsAppHost } from './host/host.ts'
import { createWhatsAppLogger } from './logger.ts'
import { renderQr } from './qr-image.ts'
import { createWhatsAppServerClient } from './server-client.ts'

const whatsappOutboxDir = (userData: string) => join(userData, 'whatsapp', 'outbox')

/** A packaged application always talks to WhatsApp itself, whatever its environment says. */
export const usesSamplePhone = (environment: NodeJS.ProcessEnv, { isPackaged }: { isPackaged: boolean }) =>
  !isPackaged && environment.ZENQO_WHATSAPP === 'scripted'

export function createMacWhatsAppHost({
  userData,
  vault,
  transport,
  time,
  devlog,
  hasSamplePhone,
}: {
  userData: string
  vault: SecretsVault
  transport: ServerTransport
  time: Time
  devlog: Devlog
  /** Links a made-up phone instead of a real one. */
  hasSamplePhone: boolean
}): WhatsAppHost {
  // The dynamic import runs only when this loader is called, so choosing the real phone doesn't
  // load the sample module from here.
  const loadSamplePhone = async () => (await import('./scripted/sample-phone.ts')).createSamplePhoneRuntime(time)
  return createWhatsAppHost({
    vault,
    outboxDir: whatsappOutboxDir(userData),
    server: createWhatsAppServerClient({ transport, readCredential: () => readCredential(vault), time }),
    // Reads the vault again on each call, so a credential stored or replaced after the host was
    // created is picked up.
    readCredential: () => readCredential(vault),
    loadRuntime: hasSamplePhone ? loadSamplePhone : () => loadWhatsAppRuntime(time),
    renderQr,
    logger: createWhatsAppLogger(devlog),
    time,
  })
}

/**
 * Passes an absent credential through and turns a thrown error into null, so callers handle one
 * missing case and no exceptions.
 */
function readCredential(vault: SecretsVault) {
  try {
    const credential = readStoredDeviceCredential(vault)
    return credential && { token: credential.deviceToken, userId: credential.userId, deviceId: credential.deviceId }
  } catch {
    // A credential that can't be decrypted signs nothing.
    return null
  }
}
