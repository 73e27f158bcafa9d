/*
 * Checks an upload of contacts and the counts that answer it. One request takes 1 to 500 contacts,
 * so a sender with more has to split them. A contact needs only a non-empty name, and keys that
 * the schema does not list are dropped, not refused.
 */
import { z } from 'zod'
import { boundedText, freeObject, uuid } from '../fields.ts'
import { InitialEnrichmentContext } from './first-pass.ts'
import { LinkedInIdentityCapability } from './identity-reads.ts'

// The device uploads the connections that it found. `POST /api/extension/v1/contacts/bulk`

export const ExportContact = z.object({
  name: z.string().min(1),
  email: z.email().nullish(),
  title: z.string().optional(),
  linkedinUrl: z.url().optional(),
  photoUrl: z.string().optional(),
  relationshipType: z.enum(['connection', 'lead']).optional(),
  /** The signed-in member. */
  isSelf: z.boolean().optional(),
  attributes: freeObject.optional(),
})
/**
 * Shares the schema's name, so one import gives both the check and the type.
 */
export type ExportContact = z.infer<typeof ExportContact>

export const BulkExportRequest = z.object({
  /** The first pass that this import starts or continues. */
  initialEnrichment: InitialEnrichmentContext.optional(),
  identityCapability: LinkedInIdentityCapability.optional(),
  contacts: z.array(ExportContact).min(1).max(500),
  companyId: uuid.optional(),
  listId: uuid.optional(),
  listName: boundedText(1, 255).optional(),
  listSource: boundedText(0, 100).optional(),
  listSourceQuery: boundedText(0, 500).optional(),
})
export type BulkExportRequest = z.infer<typeof BulkExportRequest>

/**
 * Whole and never negative; nothing here requires the separate counts to add up to `total`.
 */
const count = z.int().min(0)
export const BulkExportResponse = z.object({
  initialEnrichmentActive: z.boolean().optional(),
  created: count,
  updated: count,
  duplicates: count,
  total: count,
  listId: uuid.nullish(),
})
export type BulkExportResponse = z.infer<typeof BulkExportResponse>
