// Device and server each hash what they know of a profile or company, so that only a change is uploaded. Both must
// arrive at the same digest, bit for bit.

/** In front of a stored digest of the current algorithm; sent as `hashValue` to say that this client computes it. */
export const HASH_V3_TAG = 'v3:'

/** The legacy algorithm left no tag. */
export const hashVersionFromValue = (stored: string | null | undefined) =>
  stored?.startsWith(HASH_V3_TAG) ? 'v3' : 'v2'

const SHA256_HEX_PREFIX = 16

export async function sha256Hex16(text: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))
  const bytes = new Uint8Array(digest, 0, SHA256_HEX_PREFIX / 2)
  return Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')
}
