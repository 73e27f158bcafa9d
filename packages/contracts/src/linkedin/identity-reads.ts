import { z } from 'zod'
import { boundedObject, boundedText, sha256Digest, uuid } from '../fields.ts'
import { LINKEDIN_HOSTS, PUBLIC_ID } from './addresses.ts'

// The server asks a device to read contacts' LinkedIn profiles, and learns from the receipts what became of each.
// `POST /api/extension/v1/linkedin/enrich/identity`

export const LinkedInIdentityCapability = z.literal('urn-reader-receipts-v1')

/** Names a LinkedIn profile for good. */
export const profileUrn = z.string().regex(/^urn:li:fsd_profile:[A-Za-z0-9_-]{3,180}$/)
/** The last part of a LinkedIn profile's address, which its owner can change. */
export const address = boundedText(1, 512).regex(PUBLIC_ID)

export const LinkedInReadReceipt = z.strictObject({
  classification: z.enum([
    'available',
    'renamed',
    'redirected',
    'not_found',
    'restricted',
    'challenge',
    'rate_limited',
    'transport',
    'malformed',
    'unknown',
  ]),
  httpStatus: z.int().min(100).max(999).nullable(),
  finalUrl: boundedText(0, 2048).refine(isPlainLinkedInUrl).nullable(),
  redirectCount: z.int().min(0).max(20).nullable(),
  contentType: z.enum(['json', 'html', 'other', 'unknown']),
  /** A code in LinkedIn's response. */
  providerCode: z
    .string()
    .regex(/^[A-Za-z0-9_.:-]{1,80}$/)
    .nullable(),
  /** The profile that came back is the one that was asked for. */
  matchedUrn: z.boolean(),
  returnedUrn: profileUrn.nullable(),
  publicIdentifier: address.nullable(),
  /** SHA-256 of the body. */
  bodyFingerprint: sha256Digest.nullable(),
  challengeMarker: z.enum(['cloudflare', 'checkpoint']).nullable(),
})
export type LinkedInReadReceipt = z.infer<typeof LinkedInReadReceipt>

export const IdentityReadClaim = z.strictObject({
  id: uuid,
  contactId: uuid.nullable(),
  profileUrn: profileUrn.nullable(),
  address: address.nullable(),
  /** Which of the two names the profile to read. */
  mode: z.enum(['urn', 'vanity']),
})
export type IdentityReadClaim = z.infer<typeof IdentityReadClaim>

export const IdentityReadSubmission = z.strictObject({
  /** The claim's. */
  id: uuid,
  receipt: LinkedInReadReceipt,
  profile: boundedObject(65_536).optional(),
})
export type IdentityReadSubmission = z.infer<typeof IdentityReadSubmission>

const claimOfSource = {
  /** The signed-in member. */
  sourceProfileUrn: profileUrn,
  capability: LinkedInIdentityCapability,
  /** An "apply" repeats that of its "claim". */
  requestId: uuid,
}
export const IdentityReadRequest = z.discriminatedUnion('operation', [
  z.strictObject({ capability: LinkedInIdentityCapability, operation: z.literal('status') }),
  z.strictObject({
    ...claimOfSource,
    operation: z.literal('claim'),
    limit: z.int().min(1).max(25),
    /** A contact to read first. */
    priorityContactId: uuid.optional(),
    listPeople: z.boolean().optional(),
  }),
  z.strictObject({
    ...claimOfSource,
    operation: z.literal('apply'),
    submissions: z.array(IdentityReadSubmission).min(1).max(25),
  }),
])
export type IdentityReadRequest = z.infer<typeof IdentityReadRequest>

export const IdentityReadResponse = z.strictObject({
  /** False stops the device. */
  active: z.boolean(),
  claims: z.array(IdentityReadClaim).max(25),
  acknowledgements: z.array(z.strictObject({ id: uuid, accepted: z.boolean() })).max(25),
})
export type IdentityReadResponse = z.infer<typeof IdentityReadResponse>

function isPlainLinkedInUrl(text: string) {
  if (!URL.canParse(text)) return false
  const { protocol, host, username, password, search, hash } = new URL(text)
  return protocol === 'https:' && LINKEDIN_HOSTS.includes(host) && !username && !password && !search && !hash
}
