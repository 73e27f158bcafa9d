import { z } from 'zod'
import { boundedText, uuid } from './fields.ts'

// The server's identity API: whom an address or number belongs to, and the user's corrections of that.

const text = z.string().nullable()
const revision = boundedText(1, 128)

export const HANDLE_CHANNELS = ['email', 'whatsapp', 'phone', 'linkedin'] as const
export type HandleChannel = (typeof HANDLE_CHANNELS)[number]
const channel = z.enum(HANDLE_CHANNELS)

export type Handle = z.infer<typeof HandleSchema>
export const HandleSchema = z.object({ channel, value: z.string() })

export const normalizeHandleValue = ({ channel, value }: Handle): string =>
  channel === 'email' ? value.trim().toLowerCase() : value.trim()

export type IdentityCandidate = z.infer<typeof IdentityCandidateSchema>
export const IdentityCandidateSchema = z.object({
  contactId: uuid,
  fullName: text,
  title: text,
  company: text,
  location: text,
  photoUrl: text,
  linkedinUrl: text,
  isSelf: z.boolean(),
})

export type HandleOutcome = z.infer<typeof HandleOutcomeSchema>
export const HandleOutcomeSchema = z.enum(['contact', 'self', 'person', 'probable', 'not_person', 'unknown'])

export type IdentityHandleView = z.infer<typeof IdentityHandleViewSchema>
export const IdentityHandleViewSchema = z.object({
  handle: HandleSchema,
  outcome: HandleOutcomeSchema,
  contactId: uuid.nullable(),
  person: z.object({ id: uuid, displayName: text, handles: z.array(HandleSchema) }).nullable(),
  /** For the outcome "probable", the first is the one proposed. */
  candidates: z.array(IdentityCandidateSchema),
  comparisonId: uuid.nullable(),
  decidedBy: z.enum(['you', 'zenqo']),
  /** Sent back with a correction. */
  revision: z.string(),
})

const requiresContactFor = (...actions: string[]) =>
  z.refine<{ action: string; contactId?: string | undefined }>(
    ({ action, contactId }) => contactId !== undefined || !actions.includes(action),
    { error: 'contactId is required for this action', path: ['contactId'] },
  )

export const HANDLE_ACTIONS = ['confirm', 'choose', 'different', 'not_person', 'mine', 'undo'] as const
export type HandleCorrection = z.infer<typeof HandleCorrectionSchema>
export const HandleCorrectionSchema = z
  .object({
    channel,
    value: boundedText(3, 320),
    expectedRevision: revision,
    action: z.enum(HANDLE_ACTIONS),
    contactId: uuid.optional(),
  })
  .check(requiresContactFor('choose'))

export const COMPARISON_ACTIONS = [
  'same',
  'choose',
  'different',
  'not_person',
  'mine',
  'dismiss',
  'archive',
  'merge',
  'add',
  'ignore',
] as const
export type ComparisonDecision = z.infer<typeof ComparisonDecisionSchema>
export const ComparisonDecisionSchema = z
  .object({
    clusterId: uuid,
    expectedClusterRevision: revision,
    action: z.enum(COMPARISON_ACTIONS),
    contactId: uuid.optional(),
  })
  .check(requiresContactFor('choose', 'merge', 'archive'))

export type IdentityCorrectionResult = z.infer<typeof IdentityCorrectionResultSchema>
export const IdentityCorrectionResultSchema = z.object({
  handle: HandleSchema,
  outcome: HandleOutcomeSchema,
  contactId: uuid.nullable(),
  personId: uuid.nullable(),
  revision: z.string(),
  projected: z.object({ messages: z.int(), attendees: z.int(), touches: z.int() }),
})

export const ARCHIVE_ACTIONS = ['archive', 'restore'] as const
export type ArchiveAction = (typeof ARCHIVE_ACTIONS)[number]
export const ArchiveRequestSchema = z.object({ contactId: uuid, action: z.enum(ARCHIVE_ACTIONS) })
export const ArchiveResultSchema = z.object({ contactId: uuid, archived: z.boolean() })

// The server's listings. Screens read duplicates and the archive from the mirror instead.

export const IdentityComparisonSchema = z.object({
  comparisonId: uuid,
  revision: z.string(),
  kind: z.enum(['match', 'conflict', 'self']),
  handle: HandleSchema.extend({ display: z.string() }),
  presentedNames: z.array(z.string()),
  candidates: z.array(IdentityCandidateSchema),
})

export const LegacyReviewCandidateSchema = IdentityCandidateSchema.omit({ linkedinUrl: true, isSelf: true }).extend({
  band: z.enum(['high', 'mid']),
  reasons: z.array(z.string()),
  sources: z.array(z.object({ channel: z.string(), value: z.string() })),
})

export const LegacyReviewClusterSchema = z.object({
  clusterId: uuid,
  expectedClusterRevision: z.string(),
  bucket: z.enum(['match', 'new_person']),
  identityId: uuid,
  channel: z.string(),
  handle: z.string(),
  savedName: text,
  pushName: text,
  groupNames: z.array(z.string()),
  candidates: z.array(LegacyReviewCandidateSchema),
  aiRationale: text,
})

export const ReviewListingSchema = z.object({
  comparisons: z.array(IdentityComparisonSchema),
  clusters: z.array(LegacyReviewClusterSchema),
  counts: z.object({ open: z.int(), match: z.int(), newPerson: z.int() }),
})

export const ArchivedContactSchema = z.object({
  contactId: uuid,
  fullName: text,
  photoUrl: text,
  channels: z.array(channel),
  archivedAt: text,
})
export const ArchiveListingSchema = z.object({ contacts: z.array(ArchivedContactSchema) })
