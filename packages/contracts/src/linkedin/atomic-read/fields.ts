import { z } from 'zod'
import { trimmedText } from '../../fields.ts'

// An atomic read is one bounded read of LinkedIn that a device job or the assistant asks the host for.

/** The most requests to LinkedIn that one atomic read may make. */
export const LINKEDIN_DIRECT_READ_MAX_ALLOWANCE = 8
export const LINKEDIN_CANDIDATE_EVIDENCE_MAX_READS = LINKEDIN_DIRECT_READ_MAX_ALLOWANCE
export const SHARED_CONNECTIONS_MAX_PAGE = 20
/** LinkedIn's opaque id of a member: the end of their profile URN. */
export const RELATIONSHIP_SUBJECT_ID = /^ACoAA[\w-]{1,195}$/

export const nonEmptyText = trimmedText(1, 200)
export const boundedPublicId = trimmedText(1, 200)
export const relationshipSubjectId = z.string().trim().regex(RELATIONSHIP_SUBJECT_ID)
export const boundedUrl = (max: number) => trimmedText(1, max).refine(text => URL.canParse(text), 'Invalid URL')

export const evidenceIndex = z
  .int()
  .min(0)
  .max(LINKEDIN_CANDIDATE_EVIDENCE_MAX_READS - 1)
export const pageNumber = z.int().min(1)
export const sharedConnectionsPage = pageNumber.max(SHARED_CONNECTIONS_MAX_PAGE)

/** First degree, second degree, and everybody else. */
export const NETWORK_ORDER = ['F', 'S', 'O'] as const
export const DEFAULT_NETWORK = ['S', 'O'] as const
export const networkCodes = z.array(z.enum(NETWORK_ORDER)).min(1).max(3)
