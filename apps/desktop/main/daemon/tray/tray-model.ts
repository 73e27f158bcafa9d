import type { DesktopAttention } from '@zenqo/contracts/desktop/connections-attention.ts'
import type { DaemonStatusSnapshot } from '@zenqo/contracts/desktop/daemon-status.ts'
import type { UpdateSnapshot } from '../../shell/updates/update-snapshot.ts'
import type { DotColor } from './status-dot.ts'

/** What the menu bar says. */
export interface TrayModel {
  title: string
  subtitle: string
  color: DotColor
  /** Connections that need the user. */
  fixes: DesktopAttention['issues']
  syncing: boolean
  signedOut: boolean
  /** The version that waits for a restart. */
  updateReady: string | null
}

export function buildTrayModel({
  snapshot,
  update,
  attention,
  signedIn,
  now,
}: {
  snapshot: DaemonStatusSnapshot
  update: UpdateSnapshot
  /** What the page has last said of the user's connections. */
  attention: DesktopAttention | null
  signedIn: boolean
  now: number
}): TrayModel {
  const updateReady = update.phase === 'ready' ? update.version : null
  if (!signedIn || snapshot.accountConnection === 'rejected') {
    const title = 'Signed out of zenqo'
    const subtitle = 'Nothing syncs until you sign in'
    return { title, subtitle, color: 'grey', fixes: [], syncing: false, signedOut: true, updateReady }
  }

  const fixes = attention?.issues ?? []
  const syncing = attention?.syncing || snapshot.state === 'connecting' || snapshot.state === 'syncing'
  // The host goes on reading the network after the page has closed.
  const lastSync = Math.max(Date.parse(attention?.lastSyncedAt ?? '') || 0, snapshot.lastSyncAt ?? 0) || null
  const facts = { isKnown: attention?.ready ?? false, fixes: fixes.length, syncing, lastSync, now }
  return {
    title: titleOf(facts),
    subtitle: subtitleOf(facts),
    color: colorOf(facts),
    fixes,
    syncing,
    signedOut: false,
    updateReady,
  }
}

interface Facts {
  /** The page has loaded the user's connections. */
  isKnown: boolean
  fixes: number
  syncing: boolean
  /** Null while the first sync has not finished. */
  lastSync: number | null
  now: number
}

function titleOf({ isKnown, fixes, syncing, lastSync }: Facts) {
  if (fixes > 0) return `${fixes} ${fixes === 1 ? 'connection needs' : 'connections need'} you`
  if (!isKnown) return 'Checking connections…'
  if (lastSync === null) return 'Syncing for the first time…'
  return syncing ? 'Syncing…' : 'All set'
}

function subtitleOf({ isKnown, fixes, lastSync, now }: Facts) {
  if (!isKnown) return 'Open zenqo to refresh'
  if (lastSync === null) return 'You can keep using zenqo'
  return `${fixes > 0 ? 'Everything else synced' : 'Synced'} ${timeText(lastSync, now)}`
}

function colorOf({ isKnown, fixes, syncing, lastSync }: Facts): DotColor {
  if (!isKnown) return 'grey'
  if (fixes > 0) return 'orange'
  return syncing || lastSync === null ? 'blue' : 'green'
}

const TIME = { hour: '2-digit', minute: '2-digit' } as const
const DAY_AND_TIME = { day: 'numeric', month: 'short', ...TIME } as const

function timeText(at: number, now: number) {
  const minutes = Math.max(0, Math.floor((now - at) / 60_000))
  if (minutes < 1) return 'just now'
  if (minutes < 60) return `${minutes} min ago`
  const isToday = new Date(at).toDateString() === new Date(now).toDateString()
  // A formatter that is kept would also keep the time zone that the computer had when it was made.
  return new Date(at).toLocaleString('en-GB', isToday ? TIME : DAY_AND_TIME)
}
