import { ProvisionBundle } from '@zenqo/contracts/desktop/device-credential.ts'
import { z } from 'zod'

/** The user waits behind the veil. */
const TIMEOUT_MS = 30_000

export type NativeSession = z.infer<typeof NativeSessionResponseSchema>
const NativeSessionResponseSchema = z.strictObject({
  accessToken: z.string().min(1),
  refreshToken: z.string().min(1),
  device: ProvisionBundle,
})

/** Redeems the one-time nonce that ended a sign-in. `deviceId`: this computer's, when it has had one. */
export async function exchangeNativeSession(nonce: string, deviceId: string | null): Promise<NativeSession> {
  const response = await fetch('/api/auth/native-session', {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ nonce, ...(deviceId !== null && { deviceId }) }),
    signal: AbortSignal.timeout(TIMEOUT_MS),
  })
  if (!response.ok) throw new Error(`native-session ${response.status}`)
  const answer = NativeSessionResponseSchema.safeParse(await response.json().catch(() => null))
  if (!answer.success) throw new Error('native-session invalid response')
  return answer.data
}
