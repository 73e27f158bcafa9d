/*
 * Tracks where the user has signed in to LinkedIn and describes the connection for settings.
 * Access and sources are separate records: revoking turns access off and empties the sources,
 * while reconnecting just turns access on, and a sign-in must then add a source. The description
 * joins these records with the contact count, the state of the Macs and the progress of the first
 * pass.
 */
import type { LinkedInSigninResponse } from '@zenqo/contracts/onboarding/capture.ts'
import type { SettingsLinkedIn } from '@zenqo/contracts/settings/connections.ts'
import type { Routes } from '../../http/routes.ts'
import { defineRecord } from '../../records/records.ts'
import type { AreaContext } from '../area.ts'
import { linkedInAccess } from '../capture/access.ts'
import { firstPass, progressOf, type FirstPass } from '../capture/first-pass.ts'

/**
 * The keys double as the Platform type, so a new platform needs a label here.
 */
const SOURCE_LABELS = { ios: 'iPhone', mac_daemon: 'Mac', chrome_extension: 'Chrome', web: 'Browser' }
type Platform = keyof typeof SOURCE_LABELS

interface LinkedInSources {
  /** The places where the user has signed in to LinkedIn. */
  sources: Platform[]
  /**
   * Applies to the connection as a whole: `signed-out` marks every source, and `paused` affects
   * just the sync part.
   */
  trouble: 'signed-out' | 'paused' | null
}

/** The sample network was read on the user's phone, so LinkedIn is live before this Mac signs in. */
export const linkedInSources = defineRecord<LinkedInSources>('connections.linkedin', {
  sources: ['ios'],
  trouble: null,
})

/**
 * Access goes off along with the sources, because `addLinkedInSource` would otherwise let the next
 * sign-in bring one back.
 */
export function revokeLinkedIn({ record }: AreaContext): void {
  record(linkedInAccess).set(false)
  record(linkedInSources).set({ sources: [], trouble: null })
}

export function addLinkedInSource({ record }: AreaContext, platform: Platform): void {
  // After a revocation a sign-in is ignored until the user reconnects.
  if (!record(linkedInAccess).get()) return
  const { sources } = record(linkedInSources).get()
  // The set keeps a platform from appearing twice: signing in on `web` turns `ios` into `ios,
  // web`, and doing so again changes nothing. A new sign-in also clears any trouble.
  record(linkedInSources).set({ sources: [...new Set([...sources, platform])], trouble: null })
}

function describeImport(pass: FirstPass | null, total: number): NonNullable<SettingsLinkedIn['sync']> {
  const progress = pass && progressOf(pass)
  // Without a first pass, or once it is complete, all the contacts count as read.
  if (!progress || progress.complete) return { state: 'ready', total, readable: total, read: total, resumeOn: null }
  // The coverage has a total of its own, renamed to `readable` so that it doesn't replace the
  // contact count in `total`.
  const { sealed, rich, total: readable } = progress.coverage
  return { state: sealed ? 'reading' : 'importing', total, readable, read: rich, resumeOn: null }
}

export async function describeLinkedIn({ record, database, owner, time }: AreaContext): Promise<SettingsLinkedIn> {
  const allowed = record(linkedInAccess).get()
  const { sources, trouble } = record(linkedInSources).get()
  const { rows } = await database.read(reader =>
    reader.query<{ total: number }>(
      'SELECT count(*)::int AS total FROM contacts WHERE user_id = $1 AND linkedin_public_id IS NOT NULL AND is_self IS NOT TRUE',
      [owner.userId],
    ),
  )
  // A count without grouping returns one row even when no contact matches, so the first row
  // exists.
  const total = rows[0]!.total
  // A Mac says in every poll whether its session is still live.
  const { rows: signedOutMacs } = await database.read(reader =>
    reader.query(`SELECT FROM fleet_devices WHERE platform = 'mac_daemon' HAVING NOT bool_or(linkedin_session_ready)`),
  )
  // The query yields a row when Macs have reported and none has a live session. One live Mac is
  // enough for no row, and so is having no Macs at all, since `bool_or` is then null. The Mac
  // source reads as live in both cases.
  const stateOf = (platform: Platform) =>
    trouble === 'signed-out' || (platform === 'mac_daemon' && signedOutMacs.length > 0) ? 'Signed out' : 'Live'
  const liveCount = sources.filter(platform => stateOf(platform) === 'Live').length
  const lastSeenAt = liveCount > 0 ? new Date(time.now()).toISOString() : null
  // A paused sync shows a third of the contacts as read, rounded down: 100 contacts give 33.
  return {
    accessAllowed: allowed,
    name: allowed ? owner.name : null,
    profileUrl: allowed ? `https://www.linkedin.com/in/${owner.handle}` : null,
    peopleRead: total,
    lastRefreshedAt: lastSeenAt,
    limbs: sources.map(platform => ({
      platform,
      label: SOURCE_LABELS[platform],
      state: stateOf(platform),
      lastSeenAt,
    })),
    liveCount,
    sync:
      trouble === 'paused'
        ? { state: 'paused', total, readable: total, read: Math.floor(total / 3), resumeOn: 'ios' }
        : describeImport(allowed ? record(firstPass).get() : null, total),
  }
}

export function linkedInRoutes(context: AreaContext): Routes {
  const { signedIn, device } = context
  // Wraps a change that has nothing to report, so that it runs on each request and not while the
  // routes are built.
  const confirm = (change: () => void) => () => {
    change()
    return Response.json({ ok: true })
  }
  return {
    'POST /api/connections/linkedin/reconnect': signedIn(confirm(() => context.record(linkedInAccess).set(true))),
    'POST /api/connections/linkedin/revoke': signedIn(confirm(() => revokeLinkedIn(context))),
    'POST /api/connections/linkedin/signin': signedIn(confirm(() => addLinkedInSource(context, 'chrome_extension'))),
    'POST /api/capture/signin': device(() => {
      // The answer below is the same whether or not the source was added.
      addLinkedInSource(context, 'mac_daemon')
      const signedInAt = new Date(context.time.now()).toISOString()
      return Response.json({ signedInAt, hostPlatform: 'mac_daemon' } satisfies LinkedInSigninResponse)
    }),
  }
}
