import { z } from 'zod'
import { trimmedText } from '../../fields.ts'
import { linkedinAtomicReadFacetReportSchema } from './facet-report.ts'
import { boundedPublicId, boundedUrl, LINKEDIN_CANDIDATE_EVIDENCE_MAX_READS, sharedConnectionsPage } from './fields.ts'
import {
  atomicDiscoveredPersonSchema,
  atomicRelationshipCandidateSchema,
  atomicRelationshipSubjectSchema,
  reportedCount,
} from './people.ts'
import { boundedHydrateProfileResultSchema } from './profile.ts'
import { linkedinAtomicReadOperationSchema, profileEvidenceRead, relationshipEvidenceRead } from './requests.ts'

export const LINKEDIN_ATOMIC_READ_ERROR_CODES = [
  'bad_payload',
  'rate_limited',
  'descriptor_broken',
  'unrecognized_response',
  'timeout',
  'cancelled',
  'no_session',
  'checkpoint_required',
  'provider_error',
  'profile_not_found',
  'unmappable_profile',
  'execute_error',
  'session_binding_mismatch',
  'session_restarted',
  'output_invalid',
  'unsupported_page',
] as const
export type AtomicReadErrorCode = z.infer<typeof linkedinAtomicReadErrorCodeSchema>
export const linkedinAtomicReadErrorCodeSchema = z.enum(LINKEDIN_ATOMIC_READ_ERROR_CODES)

const geoCandidate = z.strictObject({
  geoId: boundedPublicId,
  label: trimmedText(1, 500),
  confidence: z.number().min(0).max(1),
})
export type GeoResolution = z.infer<typeof geoResolutionSchema>
export const geoResolutionSchema = z.discriminatedUnion('kind', [
  geoCandidate.extend({ kind: z.literal('resolved') }),
  z.strictObject({ kind: z.literal('ambiguous'), candidates: z.array(geoCandidate).min(2).max(25) }),
  z.strictObject({ kind: z.literal('miss') }),
])

const relationshipCandidates = z.array(atomicRelationshipCandidateSchema).max(100)
const relationshipSubjects = z.array(atomicRelationshipSubjectSchema).max(100).optional()
const failedItem = { status: z.literal('failed'), errorCode: linkedinAtomicReadErrorCodeSchema }

export type CandidateEvidenceResult = z.infer<typeof linkedinCandidateEvidenceResultSchema>
export const linkedinCandidateEvidenceResultSchema = z.union([
  profileEvidenceRead.extend({ status: z.literal('done'), data: boundedHydrateProfileResultSchema }),
  profileEvidenceRead.extend(failedItem),
  relationshipEvidenceRead.extend({ status: z.literal('done'), data: relationshipCandidates }),
  relationshipEvidenceRead.extend(failedItem),
])

const searchResult = z
  .strictObject({
    operation: z.literal('search_people'),
    data: z.array(atomicDiscoveredPersonSchema).max(100),
    facetReport: linkedinAtomicReadFacetReportSchema,
    /** The final URL of each page, when LinkedIn attested them all. */
    scopeUrls: z.array(boundedUrl(8192)).optional(),
    relationshipSubjects,
  })
  .superRefine(({ data, relationshipSubjects: subjects = [] }, context) => {
    const publicIds = new Set(data.map(person => person.publicId))
    const seenCandidates = new Set<string>()
    const seenSubjects = new Set<string>()
    for (const [position, mapping] of subjects.entries()) {
      const path = ['relationshipSubjects', position]
      const candidate = mapping.candidatePublicId.toLowerCase()
      const subject = mapping.relationshipSubjectId.toLowerCase()
      if (!publicIds.has(candidate)) {
        const message = 'relationship subject does not belong to a returned candidate'
        context.addIssue({ code: 'custom', path: [...path, 'candidatePublicId'], message })
      }
      if (seenCandidates.has(candidate) || seenSubjects.has(subject)) {
        const message = 'relationship subjects must be one-to-one with returned candidates'
        context.addIssue({ code: 'custom', path, message })
      }
      seenCandidates.add(candidate)
      seenSubjects.add(subject)
    }
  })

const evidenceResult = z
  .strictObject({
    operation: z.literal('collect_candidate_evidence'),
    data: z.array(linkedinCandidateEvidenceResultSchema).min(1).max(LINKEDIN_CANDIDATE_EVIDENCE_MAX_READS),
  })
  .superRefine(({ data }, context) => {
    const message = 'candidate evidence results must preserve contiguous input order'
    for (const [position, { index }] of data.entries()) {
      if (index !== position) context.addIssue({ code: 'custom', path: ['data', position, 'index'], message })
    }
  })

export type AtomicReadSuccessResult = z.infer<typeof linkedinAtomicReadSuccessResultSchema>
export const linkedinAtomicReadSuccessResultSchema = z.discriminatedUnion('operation', [
  z.strictObject({ operation: z.literal('resolve_location'), data: geoResolutionSchema }),
  searchResult,
  z.strictObject({
    operation: z.literal('find_relationship_candidates'),
    data: relationshipCandidates,
    page: sharedConnectionsPage.optional(),
    reportedTotal: reportedCount.nullish(),
    hasMore: z.boolean().optional(),
    relationshipSubjects,
  }),
  z.strictObject({ operation: z.literal('get_profile'), data: boundedHydrateProfileResultSchema }),
  evidenceResult,
])

/** What a failed read keeps of its result. */
export type AtomicReadFailureResult = z.infer<typeof linkedinAtomicReadFailureResultSchema>
export const linkedinAtomicReadFailureResultSchema = z.union([
  z.strictObject({ operation: z.literal('search_people'), facetReport: linkedinAtomicReadFacetReportSchema }),
  z.strictObject({ operation: linkedinAtomicReadOperationSchema.nullable() }),
])
