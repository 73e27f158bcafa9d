import type { Time } from '@zenqo/contracts/time.ts'
import type { LinkedInEngine } from '../linkedin/engine.ts'
import type { PacingClock } from '../linkedin/pacing/clock.ts'
import type { LinkedInLanes } from '../linkedin/pacing/lanes.ts'
import type { ReadPace } from '../linkedin/pacing/read-pace.ts'
import type { ServerTransport } from '../server/transport.ts'
import type { Devlog } from '../shell/development-log.ts'
import type { KeyValueStore } from '../shell/storage/key-value-store.ts'
import type { DeviceAccount } from './account.ts'
import type { LinkedInMember } from './linkedin-member.ts'
import type { Scheduler } from './scheduler.ts'
import type { DaemonStatus } from './status.ts'

export const RESYNC_CHECK = 'resync-check'
export const ENRICHMENT = 'enrichment'
export const FLEET_POLL = 'fleet-poll'
export const DEVICE_JOBS = 'device-jobs'

/** What all parts of the daemon work with. */
export interface DaemonContext {
  time: Time
  clock: PacingClock
  devlog: Devlog
  /** The daemon clears a key by writing the empty string. */
  store: KeyValueStore
  status: DaemonStatus
  scheduler: Scheduler
  transport: ServerTransport
  account: DeviceAccount
  engine: Pick<
    LinkedInEngine,
    'client' | 'http' | 'session' | 'readiness' | 'throttlePause' | 'lastSentAt' | 'refusals'
  >
  lanes: LinkedInLanes
  member: LinkedInMember
  /** Shared by all identity reads, since scheduled ones and fleet jobs run side by side. */
  identityPace: ReadPace
}

export const needsReconnect = ({ status }: Pick<DaemonContext, 'status'>) => status.get().state === 'needs-reconnect'

/**
 * Asked before each background read: a run ends at once when access is withdrawn, or when other work has met a
 * checkpoint or a throttled answer.
 */
export async function mayRead(context: Pick<DaemonContext, 'account' | 'engine' | 'status'>): Promise<boolean> {
  const isHeld = async () => needsReconnect(context) || (await context.engine.throttlePause.leftMs()) > 0
  if (await isHeld()) return false
  // Other work may meet a checkpoint or a throttled answer while the server is asked.
  return (await context.account.hasSyncAccess()) && !(await isHeld())
}

/** Whether the sync work that the server asks for may start. */
export function syncReady({ account, status }: Pick<DaemonContext, 'account' | 'status'>): boolean {
  const { state, accountConnection, linkedinSessionReady } = status.get()
  const isSignedIn = account.token() !== null && accountConnection === 'ok'
  const isLive = linkedinSessionReady === 'ready' && state !== 'needs-reconnect' && state !== 'connecting'
  return isSignedIn && isLive && !account.isDisconnected()
}
