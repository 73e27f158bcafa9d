import { z } from 'zod'
import { boundedText, units, uuid } from '../fields.ts'

// Fields that the payloads of several operations share.

export const rowId = z.object({ id: uuid })
/** Trimmed. Null clears the field. */
export const nonBlank = z.string().trim().min(1, 'Must not be blank — pass null to clear it.')
export const requiredName = (max: number) => z.string().trim().min(1, 'Required').check(units(0, max))
export const shortText = (max: number) => boundedText(0, max)
/** A date, an ISO text or milliseconds. The apply sees a date. */
export const moment = z.coerce.date()
export const place = { offset: z.int().min(0), length: z.int().min(1) }
export const MentionEntrySchema = z.object({ contactId: uuid, name: boundedText(1, Infinity), ...place })
export const CompanyMentionEntrySchema = z.object({ companyId: uuid, name: boundedText(1, Infinity), ...place })
