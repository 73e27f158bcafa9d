/*
 * Builds the owner's profile from the sample owner and any saved edits, and lets the owner read
 * and change it. Both routes answer with describeOwner, which the card code also takes its facts
 * from. An edit goes to a record first, and its name and headline are then copied to the owner's
 * contacts row, so that queries on contacts find them too.
 */
import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { ownerProfileSaveSchema, type OwnerProfile, type OwnerProfileDraft } from '@zenqo/contracts/owner-profile.ts'
import { readBody } from '../../http/read-body.ts'
import { HttpError } from '../../http/responses.ts'
import type { Routes } from '../../http/routes.ts'
import { defineRecord } from '../../records/records.ts'
import type { AreaContext } from '../area.ts'
import { readBinding } from '../connections/imessage.ts'

/** Null until the owner has edited them. */
const savedDetails = defineRecord<OwnerProfileDraft | null>('identity.details', null)

export const portraitPathOf = (userId: string) => `/api/identity/portraits/${userId}/portrait`

export function describeOwner(context: AreaContext): OwnerProfile {
  const { userId, workspaceId, contactId, name, title, place, personal } = context.owner
  // Saved details replace these defaults as a whole. Until then the revision is 'sample', and the
  // first edit has to send that back. The fields after the spread win over saved ones.
  return {
    ...(context.record(savedDetails).get() ?? { expectedRevision: 'sample', name, headline: title, city: place.city }),
    contactId,
    linkedinUrl: null,
    portraitUrl: `${API_ORIGIN}${portraitPathOf(userId)}?workspace=${workspaceId}`,
    photoSource: 'linkedin',
    photoUpdatedAt: null,
    profileCheckedAt: null,
    signInEmail: personal.email,
    signInProvider: 'google',
    signInPhone: readBinding(context)?.phone ?? null,
  }
}

export const detailsRoutes = (context: AreaContext): Routes => ({
  'GET /api/identity/profile/details': context.signedIn(() => Response.json(describeOwner(context))),
  'PATCH /api/identity/profile/details': context.signedIn(async ({ request }) => {
    const draft = await readBody(request, ownerProfileSaveSchema)
    if (draft.expectedRevision !== describeOwner(context).expectedRevision) {
      throw new HttpError(409, { error: 'stale_revision' })
    }
    // The fresh revision makes another edit based on the old one fail with a 409.
    context.record(savedDetails).set({ ...draft, expectedRevision: crypto.randomUUID() })
    await context.database.write(transaction =>
      transaction.query('UPDATE contacts SET full_name = $2, headline = $3, updated_at = now() WHERE id = $1', [
        context.owner.contactId,
        draft.name,
        draft.headline,
      ]),
    )
    return Response.json(describeOwner(context))
  }),
})
