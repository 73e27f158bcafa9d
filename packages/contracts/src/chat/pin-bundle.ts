import { z } from 'zod'

/** A versioned map of endpoint pins, which the server signs. */
export const PinBundle = z.object({
  v: z.literal(1),
  kind: z.enum(['update', 'revocation']),
  counter: z.int().min(0),
  issuedAt: z.int().min(0),
  pins: z.record(z.string(), z.string()),
})

export const SignedPinBundle = z.object({ bundle: PinBundle, signature: z.string().min(1) })

export const PinBundleResponse = z.object({ signed: SignedPinBundle.nullable() })
