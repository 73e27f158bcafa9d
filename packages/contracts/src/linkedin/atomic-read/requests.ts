import { z } from 'zod'
import { trimmedText } from '../../fields.ts'
import {
  boundedPublicId,
  evidenceIndex,
  LINKEDIN_CANDIDATE_EVIDENCE_MAX_READS,
  networkCodes,
  nonEmptyText,
  pageNumber,
  relationshipSubjectId,
  sharedConnectionsPage,
} from './fields.ts'

const organizationIds = z
  .array(z.string().regex(/^[1-9]\d{0,11}$/))
  .min(1)
  .max(5)
const searchTitle = trimmedText(1, 100).regex(/^[^"]*$/)

export type SearchPeopleInput = z.infer<typeof searchPeopleInputSchema>
export const searchPeopleInputSchema = z
  .strictObject({
    keywords: trimmedText(0, 400),
    network: networkCodes.optional(),
    geoUrns: z.array(nonEmptyText).min(1).max(10).optional(),
    connectionOf: relationshipSubjectId.optional(),
    schools: organizationIds.optional(),
    currentCompanies: organizationIds.optional(),
    pastCompanies: organizationIds.optional(),
    title: searchTitle.optional(),
    page: pageNumber.optional(),
    pageCount: pageNumber.optional(),
  })
  .refine(
    input =>
      input.keywords ||
      input.schools ||
      input.currentCompanies ||
      input.pastCompanies ||
      input.title ||
      input.connectionOf,
    {
      path: ['keywords'],
      error: 'people search needs keywords unless a school, company, title or connection filter is set',
    },
  )
  .refine(({ connectionOf, network }) => !connectionOf || network?.join() === 'S', {
    path: ['network'],
    error: "connector-scoped discovery requires network=['S']",
  })
  // Device jobs page beyond 10, so only a last page that cannot be counted is refused.
  .refine(({ page = 1, pageCount = 1 }) => pageCount <= Number.MAX_SAFE_INTEGER - page + 1, {
    path: ['pageCount'],
    error: 'search page burst must stay within pages 1 through 10',
  })

export const profileEvidenceRead = z.strictObject({
  index: evidenceIndex,
  operation: z.literal('get_profile'),
  publicId: boundedPublicId,
})
export const relationshipEvidenceRead = z.strictObject({
  index: evidenceIndex,
  operation: z.literal('find_relationship_candidates'),
  relationshipSubjectId,
})

export type CandidateEvidenceRead = z.infer<typeof linkedinCandidateEvidenceReadSchema>
export const linkedinCandidateEvidenceReadSchema = z.discriminatedUnion('operation', [
  profileEvidenceRead,
  relationshipEvidenceRead,
])

export const evidenceSubjectOf = (read: CandidateEvidenceRead) =>
  read.operation === 'get_profile' ? read.publicId : read.relationshipSubjectId

export const linkedinCandidateEvidenceInputSchema = z
  .strictObject({
    reads: z.array(linkedinCandidateEvidenceReadSchema).min(1).max(LINKEDIN_CANDIDATE_EVIDENCE_MAX_READS),
  })
  .superRefine(({ reads }, context) => {
    const seen = new Set<string>()
    for (const [position, read] of reads.entries()) {
      if (read.index !== position) {
        const message = 'candidate evidence read indices must be contiguous and preserve input order'
        context.addIssue({ code: 'custom', path: ['reads', position, 'index'], message })
      }
      const key = `${read.operation}\0${evidenceSubjectOf(read).toLowerCase()}`
      if (seen.has(key)) {
        const message = 'candidate evidence reads must be unique by operation and provider subject'
        context.addIssue({ code: 'custom', path: ['reads', position], message })
      }
      seen.add(key)
    }
  })

export type AtomicReadOperation = z.infer<typeof linkedinAtomicReadOperationSchema>
export const linkedinAtomicReadOperationSchema = z.enum([
  'resolve_location',
  'search_people',
  'find_relationship_candidates',
  'get_profile',
  'collect_candidate_evidence',
])

const envelope = <Operation extends AtomicReadOperation, Input extends z.ZodType>(operation: Operation, input: Input) =>
  z.strictObject({ operation: z.literal(operation), input })

export type RelationshipCandidatesInput = z.infer<typeof relationshipCandidatesInput>
const relationshipCandidatesInput = z.strictObject({
  relationshipSubjectId,
  page: sharedConnectionsPage.optional(),
  keywords: trimmedText(1, 100).optional(),
})

export type AtomicReadEnvelope = z.infer<typeof linkedinAtomicReadEnvelopeSchema>
export const linkedinAtomicReadEnvelopeSchema = z.discriminatedUnion('operation', [
  envelope('resolve_location', z.strictObject({ query: nonEmptyText })),
  envelope('search_people', searchPeopleInputSchema),
  envelope('find_relationship_candidates', relationshipCandidatesInput),
  envelope('get_profile', z.strictObject({ publicId: nonEmptyText })),
  envelope('collect_candidate_evidence', linkedinCandidateEvidenceInputSchema),
])
