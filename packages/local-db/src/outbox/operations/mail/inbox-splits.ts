import { SYSTEM_SPLITS } from '@zenqo/contracts/inbox/system-splits.ts'
import { InboxSplitsSaveSchema } from '@zenqo/contracts/operations/inbox.ts'
import { v7 as newId } from 'uuid'
import { LocalActionError } from '../local-action-error.ts'
import { defineOperation, type LocalMutationContext, rowsOf } from '../operation.ts'

const TABS_CHANGED = 'These inbox tabs changed on another device. Try again.'

type Split = (typeof InboxSplitsSaveSchema)['_output']['splits'][number]

/** Saves the settings of the inbox's tabs, unless another device has changed them since the user saw them. */
export const inboxSplitsSave = defineOperation({
  name: 'inbox.splits.save',
  schema: InboxSplitsSaveSchema,
  targets: ({ splits }) =>
    rowsOf(
      'inbox_splits',
      splits.map(({ id }) => id),
    ),
  // Another device may have made the row that counts.
  related: [{ table: 'inbox_splits', acquisition: { kind: 'page' } }],
  async apply(context, { contract, splits }) {
    const saved: Split[] = []
    for (const split of splits) {
      const current = await readCurrent(context, split)
      const isOther = current !== null && split.id !== undefined && split.id !== current.id
      // Another device has made its own row for the tab by now: the server will settle that.
      if (isOther && context.delivered) continue
      const isNewer = !context.delivered && split.expectedRevision !== (current?.revision ?? null)
      if (isOther || isNewer) throw new LocalActionError('CONFLICT', TABS_CHANGED)
      const name = SYSTEM_SPLITS.find(({ slug }) => slug === split.slug)?.name ?? split.name
      const whole = { ...split, id: current?.id ?? split.id ?? newId(), name }
      await write(context, whole)
      saved.push(whole)
    }
    return { outboxPayload: { contract, splits: saved }, value: { saved: saved.length } }
  },
})

async function readCurrent({ localDb, userId, workspaceId }: LocalMutationContext, { slug }: Split) {
  const { rows } = await localDb.query<{ id: string; revision: number }>(
    'SELECT id, revision FROM inbox_splits WHERE user_id = $1 AND workspace_id = $2 AND slug = $3',
    [userId, workspaceId, slug],
  )
  return rows[0] ?? null
}

async function write({ localDb, userId, workspaceId, intentCreatedAt }: LocalMutationContext, split: Split) {
  const { rows } = await localDb.query(
    `INSERT INTO inbox_splits AS known (id, user_id, workspace_id, slug, name, kind, category, definition, enabled,
       position, sender_domains, sender_emails, revision, created_at, updated_at)
     VALUES ($1, $2, $3, $4, $5, 'system', $6, NULL, $7, $8, $9, $10, $11, $12, $12)
     ON CONFLICT (id) DO UPDATE SET
       name = excluded.name, kind = excluded.kind, category = excluded.category, definition = NULL,
       enabled = excluded.enabled, position = excluded.position, sender_domains = excluded.sender_domains,
       sender_emails = excluded.sender_emails, revision = excluded.revision, updated_at = excluded.updated_at
     WHERE known.user_id = excluded.user_id AND known.workspace_id = excluded.workspace_id
     RETURNING id`,
    [
      split.id,
      userId,
      workspaceId,
      split.slug,
      split.name,
      split.category,
      split.enabled,
      split.position,
      JSON.stringify(split.senderDomains),
      JSON.stringify(split.senderEmails),
      (split.expectedRevision ?? 0) + 1,
      new Date(intentCreatedAt),
    ],
  )
  if (rows.length === 0) throw new LocalActionError('CONFLICT', TABS_CHANGED)
}
