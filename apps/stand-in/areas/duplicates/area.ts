import {
  ArchiveRequestSchema,
  type ComparisonDecision,
  ComparisonDecisionSchema,
  type Handle,
} from '@zenqo/contracts/identity-handles.ts'
import { readBody } from '../../http/read-body.ts'
import { HttpError } from '../../http/responses.ts'
import { defineRecords } from '../../records/records.ts'
import { defineArea } from '../area.ts'
import { decideHandle } from '../handles/decide-handle.ts'
import type { Reader, Resolution } from '../handles/resolve-handle.ts'

/** By contact: the handle whose review archived it. A restore reopens that review. */
const archivingHandles = defineRecords<Handle>('duplicates.archiving-handles')

/** The actions that the page sends. */
const RESOLUTIONS: Partial<Record<ComparisonDecision['action'], Resolution>> = {
  same: 'linked',
  different: 'different',
  archive: 'different',
}

/** The user's own contact can't be archived. */
async function setArchived(transaction: Reader, userId: string, contactId: string, isArchived: boolean) {
  const { affectedRows } = await transaction.query(
    `UPDATE contacts SET is_archived = $3, archived_at = CASE WHEN $3 THEN now() END, updated_at = clock_timestamp()
     WHERE id = $1 AND user_id = $2 AND NOT is_self`,
    [contactId, userId, isArchived],
  )
  if (!affectedRows) throw new HttpError(404, { error: 'not_found' })
}

/** Decisions on suspected duplicates, and the archive. */
export default defineArea(({ signedIn, database, owner, records }) => ({
  'POST /api/identity/review': signedIn(async ({ request }) => {
    const decision = await readBody(request, ComparisonDecisionSchema)
    const { action, contactId = null } = decision
    const resolution = RESOLUTIONS[action]
    if (!resolution) throw new HttpError(400, { error: 'unsupported_action' })
    const result = await database.write(async transaction => {
      const { rows } = await transaction.query<Handle & { candidate_ids: string[] }>(
        `SELECT channel, identifier AS value, candidate_ids FROM identity_review_items
         WHERE id = $1 AND user_id = $2 AND revision = $3 AND status = 'open'`,
        [decision.clusterId, owner.userId, decision.expectedClusterRevision],
      )
      if (!rows[0]) throw new HttpError(409, { error: 'conflict' })
      const { candidate_ids: candidateIds, ...handle } = rows[0]
      if (action === 'different') return decideHandle(transaction, owner, handle, resolution, null)
      if (!contactId || !candidateIds.includes(contactId)) throw new HttpError(409, { error: 'conflict' })
      if (action === 'archive') await setArchived(transaction, owner.userId, contactId, true)
      return decideHandle(transaction, owner, handle, resolution, action === 'same' ? contactId : null)
    })
    if (action === 'archive' && contactId) records(archivingHandles).set(contactId, result.handle)
    return Response.json(result)
  }),

  'POST /api/identity/archive': signedIn(async ({ request }) => {
    const { contactId, action } = await readBody(request, ArchiveRequestSchema)
    const archived = action === 'archive'
    const handle = archived ? undefined : records(archivingHandles).get(contactId)
    await database.write(async transaction => {
      await setArchived(transaction, owner.userId, contactId, archived)
      if (handle) await decideHandle(transaction, owner, handle, 'pending', null)
    })
    if (handle) records(archivingHandles).delete(contactId)
    return Response.json({ contactId, archived })
  }),
}))
