import { COUNTED_FOLDERS, type ServerSummary } from '@zenqo/contracts/mail/summaries.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { z } from 'zod'
import type { Routes } from '../../http/routes.ts'
import { asText } from '../../sample/world/moments.ts'
import { listRecoveryDrafts } from '../actions/drafts/recovery-drafts.ts'
import type { AreaContext } from '../area.ts'

const countOf = (folder: string) =>
  `count(*) FILTER (WHERE ${folder === 'starred' ? 'is_starred AND NOT is_deleted' : `folder = '${folder}'`})::int AS ${folder}`

const COUNTS_SQL = `
  SELECT ${COUNTED_FOLDERS.map(countOf).join(', ')}
  FROM mailbox_messages m JOIN provider_connections c ON c.id = m.connection_id AND c.deactivated_at IS NULL
  WHERE m.user_id = $1 AND m.workspace_id = $2 AND ($3::uuid IS NULL OR m.connection_id = $3)`

const FREQUENT_RECIPIENTS_SQL = `
  SELECT lower(recipient ->> 'email') AS email, max(recipient ->> 'name') AS name
  FROM mailbox_messages, jsonb_array_elements(to_recipients) AS recipient
  WHERE user_id = $1 AND workspace_id = $2 AND folder = 'sent'
  GROUP BY 1 ORDER BY count(*) DESC, 1 LIMIT 5`

export function summaryRoutes(context: AreaContext): Routes {
  const { database, signedIn, time } = context
  const summary = ({ userId, workspaceId }: AccountScope, data: unknown) =>
    Response.json({ userId, workspaceId, asOf: asText(time.now()), data } satisfies ServerSummary)
  const select = async (sql: string, { userId, workspaceId }: AccountScope, ...values: unknown[]) =>
    (await database.read(reader => reader.query(sql, [userId, workspaceId, ...values]))).rows

  return {
    'GET /api/inbox/counts': signedIn(async ({ url, account }) => {
      const connectionId = z.guid().safeParse(url.searchParams.get('connectionId')).data ?? null
      return summary(account, (await select(COUNTS_SQL, account, connectionId))[0])
    }),
    'GET /api/inbox/frequent-recipients': signedIn(async ({ account }) =>
      summary(account, await select(FREQUENT_RECIPIENTS_SQL, account)),
    ),
    'GET /api/inbox/recovery-drafts': signedIn(async ({ account }) =>
      summary(account, await listRecoveryDrafts(context)),
    ),
  }
}
