/*
 * Keeps the user's mailboxes as rows in the local database and derives what settings shows from
 * them. Connecting marks a row as syncing and starts a timer that ends the sync; removing
 * deactivates the row and deletes its mail and events. Both then make sure that some active
 * account is the default. Routes that take a connection id look it up among the active accounts
 * first, so an unknown or removed one answers 404.
 */
import type { OnboardingMailProvider } from '@zenqo/contracts/onboarding/providers.ts'
import type { SettingsMail } from '@zenqo/contracts/settings/connections.ts'
import type { ProviderIdentity } from '@zenqo/contracts/settings/provider-status.ts'
import type { RowOf } from '@zenqo/local-db/schema/table-row.ts'
import type { providerConnections } from '@zenqo/local-db/schema/tables/connections/provider-connections.ts'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { HttpError } from '../../http/responses.ts'
import type { Routes } from '../../http/routes.ts'
import type { AreaContext } from '../area.ts'

const FIRST_SYNC_MS = 6000
/**
 * The tables use different provider names from the contracts, so queries translate through this
 * and `describeMail` translates back.
 */
const STORED_PROVIDER = { google: 'gmail', microsoft: 'outlook' } as const

export const ConnectionRequest = z.object({ connectionId: z.guid() })

/**
 * Removed mailboxes are left out, while those that need a new sign-in stay in the list.
 */
export async function describeMail({ database, owner, time }: AreaContext): Promise<SettingsMail[]> {
  const { rows } = await database.read(reader =>
    reader.query<RowOf<typeof providerConnections>>(
      'SELECT * FROM provider_connections WHERE user_id = $1 AND deactivated_at IS NULL ORDER BY created_at, provider',
      [owner.userId],
    ),
  )
  return rows.map(row => {
    // A row whose state never changed falls back to its creation time.
    const changedAt = new Date(row.state_changed_at ?? row.created_at)
    const isBroken = row.state === 'reauth_required'
    // By the clock as well, since the timer that ends the sync doesn't survive a restart.
    const isSyncing = row.sync_state === 'syncing' && time.now() < changedAt.getTime() + FIRST_SYNC_MS
    // If a restart loses the timer, the row still says `syncing`, but the clock ends it: 5999 ms
    // after the change it shows as syncing, and at 6000 as up to date.
    const working = isSyncing ? (['syncing', 'Syncing'] as const) : (['ready', 'Up to date'] as const)
    // A broken account needs attention even if its row also says it is syncing.
    const [phase, status] = isBroken ? (['needs_attention', 'Needs attention'] as const) : working
    // For a broken account the last sync is frozen at the moment its state changed; a working one
    // reports the current time.
    return {
      connectionId: row.id,
      provider: row.provider === 'gmail' ? 'google' : 'microsoft',
      email: row.email,
      phase,
      status,
      sendable: !isBroken,
      isDefault: row.is_default_mail === true,
      lastSyncedAt: (isBroken ? changedAt : new Date(time.now())).toISOString(),
      connectedAt: new Date(row.created_at).toISOString(),
    }
  })
}

/**
 * `ready` has no entry, and the status route turns that gap into `connected`.
 */
const ACCOUNT_STATES: Partial<Record<SettingsMail['phase'], ProviderIdentity['accountState']>> = {
  needs_attention: 'needs_sign_in',
  syncing: 'syncing',
}

/** The oldest account becomes the default when there is none. */
const ENSURE_DEFAULT_SQL = `
  UPDATE provider_connections SET is_default_mail = true, is_default_calendar = true, updated_at = now()
  WHERE id = (
    SELECT id FROM provider_connections WHERE user_id = $1 AND deactivated_at IS NULL
    ORDER BY is_default_mail DESC, created_at LIMIT 1
  ) AND is_default_mail IS NOT TRUE`

/** Adds the account, or repairs or restores the one with this address. */
export async function connectMailbox(context: AreaContext, provider: OnboardingMailProvider, email: string) {
  const { database, owner, time } = context
  const id = await database.write(async transaction => {
    // The search includes deactivated rows, which is how a removed mailbox comes back with its old
    // id.
    const { rows } = await transaction.query<{ id: string }>(
      `UPDATE provider_connections
       SET state = 'active', sync_state = 'syncing', state_changed_at = now(), deactivated_at = NULL, updated_at = now()
       WHERE user_id = $1 AND provider = $2 AND email = $3 RETURNING id`,
      [owner.userId, STORED_PROVIDER[provider], email],
    )
    // No updated row means that the address is new for this provider, so it gets a fresh id.
    const id = rows[0]?.id ?? crypto.randomUUID()
    // For a row that was just updated the id conflicts and the insert does nothing, so one path
    // serves both cases.
    await transaction.query(
      `INSERT INTO provider_connections
         (id, user_id, workspace_id, provider, external_account_id, email, display_name, has_mail, has_calendar, sync_state)
       VALUES ($1, $2, $3, $4, $5, $5, $6, true, true, 'syncing') ON CONFLICT (id) DO NOTHING`,
      [id, owner.userId, owner.workspaceId, STORED_PROVIDER[provider], email, owner.name],
    )
    // A first mailbox becomes the default here.
    await transaction.query(ENSURE_DEFAULT_SQL, [owner.userId])
    return id
  })
  // Not awaited, so the caller can answer while the mailbox still shows as syncing. The timer
  // starts after the write, when the row is sure to exist.
  time.after(FIRST_SYNC_MS, () =>
    database.write(transaction =>
      transaction.query("UPDATE provider_connections SET sync_state = 'idle', updated_at = now() WHERE id = $1", [id]),
    ),
  )
}

/**
 * Matches on the id alone, without the user, so the disconnect route passes it an id that
 * `requestedAccount` has already found.
 */
export const removeMailbox = ({ database, owner }: AreaContext, connectionId: string) =>
  database.write(async transaction => {
    // The row is kept rather than deleted, so that `connectMailbox` can find it by its address.
    // Its default flags are cleared to let another account take them.
    await transaction.query(
      `UPDATE provider_connections
       SET deactivated_at = now(), state = 'disabled', is_default_mail = false, is_default_calendar = false, updated_at = now()
       WHERE id = $1`,
      [connectionId],
    )
    // A table name can't be a query parameter, so it is put into the text from this fixed list.
    for (const table of ['mailbox_messages', 'mail_threads', 'calendar_events']) {
      await transaction.query(`DELETE FROM ${table} WHERE connection_id = $1`, [connectionId])
    }
    // Must follow the deactivation, or the mailbox being removed could be picked again. When no
    // active account is left, the subquery finds nothing and no row changes.
    await transaction.query(ENSURE_DEFAULT_SQL, [owner.userId])
  })

export function mailAccountRoutes(context: AreaContext): Routes {
  const { signedIn, database, owner } = context
  async function requestedAccount(request: Request) {
    const { connectionId } = await readBody(request, ConnectionRequest)
    const account = (await describeMail(context)).find(mail => mail.connectionId === connectionId)
    if (!account) throw new HttpError(404, { error: 'not_found' })
    return account
  }
  return {
    'GET /api/connections/provider-status': signedIn(async () => {
      const mail = await describeMail(context)
      const identities = mail.map(row => ({ ...row, accountState: ACCOUNT_STATES[row.phase] ?? 'connected' }))
      return Response.json({ version: 1, identities })
    }),
    'POST /api/settings/connections/default-mail': signedIn(async ({ request }) => {
      const { connectionId, sendable } = await requestedAccount(request)
      // An account that needs a new sign-in can't send, so it can't be made the default for mail.
      if (!sendable) throw new HttpError(409, { error: 'not_sendable' })
      // One statement sets the chosen row and clears the user's others, so there is no moment with
      // two defaults. The calendar default stays where it was.
      await database.write(transaction =>
        transaction.query(
          'UPDATE provider_connections SET is_default_mail = (id = $2), updated_at = now() WHERE user_id = $1',
          [owner.userId, connectionId],
        ),
      )
      return Response.json({ ok: true })
    }),
    'POST /api/connections/disconnect': signedIn(async ({ request }) => {
      await removeMailbox(context, (await requestedAccount(request)).connectionId)
      return Response.json({ ok: true })
    }),
  }
}
