import {
  type Handle,
  type HandleCorrection,
  HandleCorrectionSchema,
  HandleSchema,
  normalizeHandleValue,
} from '@zenqo/contracts/identity-handles.ts'
import { readBody } from '../../http/read-body.ts'
import { HttpError } from '../../http/responses.ts'
import { defineArea } from '../area.ts'
import { decideHandle } from './decide-handle.ts'
import { type Resolution, resolveHandle } from './resolve-handle.ts'

const RESOLUTIONS: Record<HandleCorrection['action'], Resolution> = {
  confirm: 'linked',
  choose: 'linked',
  different: 'different',
  not_person: 'not_person',
  mine: 'self',
  undo: 'pending',
}

const normalized = (handle: Handle): Handle => ({ channel: handle.channel, value: normalizeHandleValue(handle) })

/** Whom an address or number belongs to, and the user's corrections of that. */
export default defineArea(({ signedIn, database, owner }) => ({
  'GET /api/identity/handle': signedIn(async ({ url }) => {
    const handle = HandleSchema.safeParse(Object.fromEntries(url.searchParams)).data
    if (!handle) throw new HttpError(400, { error: 'invalid_request' })
    return Response.json(await database.read(reader => resolveHandle(reader, owner, normalized(handle))))
  }),

  'POST /api/identity/handle': signedIn(async ({ request }) => {
    const correction = await readBody(request, HandleCorrectionSchema)
    const handle = normalized(correction)
    const resolution = RESOLUTIONS[correction.action]
    const result = await database.write(async transaction => {
      const { revision, candidates } = await resolveHandle(transaction, owner, handle)
      const contactId = resolution === 'linked' ? (correction.contactId ?? candidates[0]?.contactId ?? null) : null
      const contact = await transaction.query('SELECT FROM contacts WHERE id = $1 AND NOT is_archived', [contactId])
      const isContactGone = resolution === 'linked' && contact.rows.length === 0
      if (revision !== correction.expectedRevision || isContactGone) throw new HttpError(409, { error: 'conflict' })
      return decideHandle(transaction, owner, handle, resolution, contactId)
    })
    return Response.json(result)
  }),
}))
