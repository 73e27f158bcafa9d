import { z } from 'zod'
import { ContactChannelSchema } from './contact-channel.ts'
import { emailAddress, units, uuid } from './fields.ts'
import { linkedinUrlField, RelationshipTypeSchema } from './operations/contacts.ts'
import { nonBlank, requiredName } from './operations/shared-fields.ts'

// GET and PATCH /api/contacts/:id. Edits go straight to the server, which arbitrates them by revision.

const MAX_REMOVED_IDENTITIES = 100

const revision = z.string().regex(/^[\da-f]{32}$/)
const text = z.string().nullable()
const shortFact = nonBlank.check(units(0, 255))

/** An absent field stays as it is; null clears it. */
const clearable = {
  firstName: nonBlank.nullish(),
  lastName: nonBlank.nullish(),
  headline: nonBlank.nullish(),
  primaryEmail: emailAddress.nullish(),
  workEmail: emailAddress.nullish(),
  personalEmail: emailAddress.nullish(),
  currentTitle: shortFact.nullish(),
  currentCompanyName: shortFact.nullish(),
  currentCompanyGid: uuid.nullish(),
  phoneNumber: nonBlank.check(units(0, 50)).nullish(),
  linkedinUrl: linkedinUrlField.nullish(),
  locationName: nonBlank.nullish(),
}

const update = z.strictObject({
  id: uuid,
  expectedRevision: revision.optional(),
  /** The linked channels to detach. */
  removedIdentityIds: z.array(uuid).max(MAX_REMOVED_IDENTITIES).optional(),
  fullName: requiredName(255).optional(),
  relationshipType: RelationshipTypeSchema.optional(),
  ...clearable,
})

export type ContactUpdate = z.infer<typeof UpdateContactSchema>
export const UpdateContactSchema = update.refine(
  value => Object.keys(value).some(key => key !== 'id' && key !== 'expectedRevision'),
  "Nothing to change — an update needs at least one field besides 'id'.",
)

/** What the writer believes that the changed fields hold now. */
export const ContactUpdateExpectedValuesSchema = z.strictObject({
  ...Object.fromEntries(Object.keys(clearable).map(name => [name, text.optional()])),
  fullName: z.string().optional(),
  relationshipType: text.optional(),
  currentCompanyGid: uuid.nullish(),
})

const BOOKKEEPING_KEYS = new Set(['id', 'expectedRevision', 'expectedValues', 'removedIdentityIds'])

export const UpdateContactWithExpectedValuesSchema = update
  .extend({ expectedValues: ContactUpdateExpectedValuesSchema })
  .refine(value => {
    const changed = Object.keys(value).filter(key => !BOOKKEEPING_KEYS.has(key))
    return (
      (changed.length > 0 || Boolean(value.removedIdentityIds?.length)) &&
      changed.includes('currentCompanyName') === changed.includes('currentCompanyGid') &&
      Object.keys(value.expectedValues).length === changed.length &&
      changed.every(key => key in value.expectedValues)
    )
  }, 'Expected values must cover exactly the fields being changed.')

export const ContactIdSchema = z.strictObject({ id: uuid })

export type ContactEditorRecord = z.infer<typeof ContactEditorReadSchema>['data']
export const ContactEditorReadSchema = z.object({
  userId: uuid,
  workspaceId: uuid,
  data: z.object({
    id: uuid,
    revision,
    fullName: z.string(),
    currentCompanyName: text,
    currentCompanyGid: uuid.nullable(),
    currentTitle: text,
    primaryEmail: text,
    workEmail: text,
    personalEmail: text,
    phoneNumber: text,
    locationName: text,
    linkedinUrl: text,
    photoUrl: text,
    relationshipType: RelationshipTypeSchema,
    /** Both are null while the location has not been placed on the map. */
    latitude: text,
    longitude: text,
    locationCity: text,
    locationCountry: text,
    updatedAt: z.string(),
    linkedChannels: z.array(ContactChannelSchema).optional(),
  }),
})
