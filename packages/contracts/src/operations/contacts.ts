/*
 * Defines the input for creating a contact, where only the version, id and full name are required
 * and unknown keys are refused.
 */
import { z } from 'zod'
import { emailAddress, units, uuid } from '../fields.ts'
import { nonBlank, requiredName } from './shared-fields.ts'

export const RELATIONSHIP_TYPES = ['lead', 'connection'] as const
export const RelationshipTypeSchema = z.enum(RELATIONSHIP_TYPES)
/**
 * Trimming comes first, so outer spaces neither break the prefix check nor count towards the 2048
 * units; the trimmed text is then parsed as a URL.
 */
export const linkedinUrlField = z.string().trim().startsWith('https://').check(units(0, 2048)).pipe(z.url())

const shortFact = nonBlank.check(units(0, 255)).optional()

export const CreateContactSchema = z.strictObject({
  version: z.literal(1),
  id: uuid,
  fullName: requiredName(255),
  primaryEmail: emailAddress.optional(),
  currentTitle: shortFact,
  relationshipType: RelationshipTypeSchema.optional(),
  currentCompanyGid: uuid.optional(),
  currentCompanyName: shortFact,
  workEmail: emailAddress.optional(),
  personalEmail: emailAddress.optional(),
  locationName: shortFact,
  linkedinUrl: linkedinUrlField.optional(),
  phoneNumber: nonBlank.check(units(0, 50)).optional(),
})
