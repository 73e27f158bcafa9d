import { z } from 'zod'
import { boundedText, mailAddress, uuid } from '../fields.ts'
import { rowId, shortText } from './shared-fields.ts'

const name = boundedText(1, 255)
const HexColor = z.string().regex(/^#[0-9a-f]{6}$/i, 'expected hex color like #5B6CF7')

export const CreateGroupSchema = z.object({
  generateName: z.boolean().optional(),
  draft: z.boolean().optional(),
  id: uuid,
  name,
  color: HexColor.optional(),
  icon: shortText(50).optional(),
})

export const CreateGroupFromClusterSchema = z.object({
  id: uuid,
  name,
  clusterKey: boundedText(1, 1000),
  members: z
    .array(z.object({ id: uuid, contactId: uuid }))
    .min(8)
    .max(10_000)
    .refine(
      members => isUnique(members.map(({ id }) => id)) && isUnique(members.map(({ contactId }) => contactId)),
      'Each person and membership must be unique.',
    ),
})
const isUnique = (values: string[]) => new Set(values).size === values.length

export const UpdateGroupSchema = z.object({
  id: uuid,
  name: name.optional(),
  color: HexColor.nullable().optional(),
  icon: shortText(50).nullable().optional(),
  sortOrder: z.int().optional(),
})
export const DeleteGroupSchema = rowId

/** The field that names a member of each type. */
const MEMBER_FIELDS = { contact: 'contactId', email: 'email', domain: 'domain', company: 'companyId' } as const
export const MemberType = z.enum(['contact', 'email', 'domain', 'company'])
export type MemberType = z.infer<typeof MemberType>

export const AddGroupMemberSchema = z
  .object({
    id: uuid,
    listId: uuid,
    memberType: MemberType,
    contactId: uuid.optional(),
    companyId: uuid.optional(),
    email: mailAddress.optional(),
    domain: shortText(255).optional(),
  })
  .superRefine((member, context) => {
    const field = MEMBER_FIELDS[member.memberType]
    if (member[field]) return
    const message = `${field} required when memberType=${member.memberType}`
    context.addIssue({ code: 'custom', path: [field], message })
  })
export const RemoveGroupMemberSchema = z.object({
  memberId: uuid,
  selector: z.strictObject({ listId: uuid, contactId: uuid }).optional(),
})
export const ReorderGroupsSchema = z.object({ ids: z.array(uuid).min(1) })
