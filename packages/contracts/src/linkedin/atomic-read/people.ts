import { z } from 'zod'
import { trimmedText } from '../../fields.ts'
import { boundedPublicId, boundedUrl, relationshipSubjectId } from './fields.ts'

const name = trimmedText(1, 500)
export const reportedCount = z.int().min(0).max(1_000_000)

export type MutualConnection = z.infer<typeof atomicMutualConnectionSchema>
export const atomicMutualConnectionSchema = z.strictObject({ name, publicId: boundedPublicId.nullable() })

/** A person on a page of search results. */
export type DiscoveredPerson = z.infer<typeof atomicDiscoveredPersonSchema>
export const atomicDiscoveredPersonSchema = z.strictObject({
  name,
  publicId: boundedPublicId,
  degree: z.enum(['1st', '2nd', '3rd']).nullable(),
  headline: trimmedText(1, 2000).nullish(),
  location: trimmedText(1, 500).nullish(),
  photoUrl: boundedUrl(2048).nullish(),
  mutualConnections: z.array(atomicMutualConnectionSchema).max(100),
})

/** The member id by which a listed person's connections can be searched. Never shown to the assistant's model. */
export type RelationshipSubject = z.infer<typeof atomicRelationshipSubjectSchema>
export const atomicRelationshipSubjectSchema = z.strictObject({
  candidatePublicId: boundedPublicId,
  relationshipSubjectId,
})

/** A connection of the user who is also connected to the member in question. */
export type RelationshipCandidate = z.infer<typeof atomicRelationshipCandidateSchema>
export const atomicRelationshipCandidateSchema = z.strictObject({
  name,
  publicId: boundedPublicId,
  degree: z.literal('1st'),
  othersCount: reportedCount.nullish(),
})
