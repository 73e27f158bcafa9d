import { z } from 'zod'
import { units, uuid } from '../fields.ts'
import { CompanyMentionEntrySchema, MentionEntrySchema, rowId } from './shared-fields.ts'

// Notes on a person and on a company.

const content = z
  .string()
  .min(1, 'A note needs some text.')
  .check(units(0, 20_000, 'A note can have at most 20,000 characters.'))
const details = {
  contentPlain: z.string().nullable().optional(),
  mentions: z.array(MentionEntrySchema).optional(),
  companyMentions: z.array(CompanyMentionEntrySchema).optional(),
  labels: z.array(z.string()).optional(),
}

export const CreateNoteSchema = z.object({
  id: uuid.optional(),
  contactId: uuid,
  content,
  ...details,
  pinned: z.boolean().optional(),
})
export const CreateCompanyNoteSchema = CreateNoteSchema.omit({ contactId: true }).extend({ companyId: uuid })
export const CreateListMemberNoteSchema = CreateNoteSchema.omit({ contactId: true }).extend({ listMemberId: uuid })
export const CompanyIdSchema = z.object({ companyId: uuid })
export const UpdateNoteSchema = z.object({ id: uuid, content: content.optional(), ...details })
export const DeleteNoteSchema = rowId
export const PinNoteSchema = rowId
export const UnpinNoteSchema = rowId
