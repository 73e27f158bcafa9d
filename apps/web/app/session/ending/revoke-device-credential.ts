import { sleep, systemTime } from '@zenqo/contracts/time.ts'

const TIMEOUT_MS = 10_000

/** Stops the host from acting for the user. It makes up for what fails here at its next start. */
export async function revokeDeviceCredential(userId: string): Promise<void> {
  const host = globalThis.zenqoDesktop
  if (!host) return
  try {
    const revoked = await Promise.race([host.revokeDeviceToken(userId), sleep(systemTime, TIMEOUT_MS)])
    if (!revoked?.ok) throw new Error(revoked ? 'refused' : 'no answer')
  } catch (error) {
    console.error('[auth] the device credential is still to be revoked', error)
  }
}
