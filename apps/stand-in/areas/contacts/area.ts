import { type ContactEditorRecord, UpdateContactSchema } from '@zenqo/contracts/contact-editing.ts'
import { freeObject } from '@zenqo/contracts/fields.ts'
import type { Account } from '../../access/access.ts'
import { readBody } from '../../http/read-body.ts'
import { HttpError } from '../../http/responses.ts'
import { defineArea } from '../area.ts'
import { readContactRecord } from './contact-record.ts'
import { updateContact } from './update-contact.ts'

const ABOUT_SQL = `
  SELECT p.past_experience AS "pastExperience", p.languages, p.bio, p.education, p.skills
  FROM contacts AS c JOIN global_profiles AS p ON p.id = c.global_profile_id WHERE c.id = $1`

/** A contact who isn't in the catalog can still have linked channels. */
const NO_PROFILE = { pastExperience: [], languages: [], bio: null, education: [], skills: [] }

const respond = ({ userId, workspaceId }: Account, data: ContactEditorRecord) =>
  Response.json({ userId, workspaceId, data })

/** One contact, for the editor and for the About tab. */
export default defineArea(({ signedIn, database }) => ({
  'GET /api/contacts/:id': signedIn(async ({ account, parameters }) =>
    respond(account, await database.read(reader => readContactRecord(reader, account.userId, parameters['id']))),
  ),

  'PATCH /api/contacts/:id': signedIn(async ({ request, account, parameters }) => {
    const withId = freeObject.transform((body): unknown => ({ ...body, id: parameters['id'] }))
    const { expectedRevision, ...update } = await readBody(request, withId.pipe(UpdateContactSchema))
    const saved = await database.write(async transaction => {
      const { revision } = await readContactRecord(transaction, account.userId, update.id)
      if (expectedRevision && expectedRevision !== revision) throw new HttpError(409, { error: 'conflict' })
      await updateContact(transaction, update)
      return readContactRecord(transaction, account.userId, update.id)
    })
    return respond(account, saved)
  }),

  'GET /api/profile/:id/about': signedIn(async ({ account, parameters }) => {
    const about = await database.read(async reader => {
      const { id, linkedChannels = [] } = await readContactRecord(reader, account.userId, parameters['id'])
      const [profile] = (await reader.query<object>(ABOUT_SQL, [id])).rows
      if (!profile && linkedChannels.length === 0) return null
      return { ...NO_PROFILE, ...profile, linkedChannels }
    })
    return Response.json({ about })
  }),
}))
