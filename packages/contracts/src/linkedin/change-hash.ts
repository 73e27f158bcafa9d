import { sha256Hex } from '../sha256.ts'

// Device and server each hash what they know of a profile or company, so that only a change is uploaded. Both must
// arrive at the same digest, bit for bit.

/** In front of a stored digest of the current algorithm; sent as `hashValue` to say that this client computes it. */
export const HASH_V3_TAG = 'v3:'

/** The legacy algorithm left no tag. */
export const hashVersionFromValue = (stored: string | null | undefined) =>
  stored?.startsWith(HASH_V3_TAG) ? 'v3' : 'v2'

export const sha256Hex16 = async (text: string) => (await sha256Hex(text)).slice(0, 16)
