import type { Time, Timer } from '@zenqo/contracts/time.ts'
import type { Operation } from '@zenqo/contracts/whatsapp/operations.ts'
import { APP_STATE_KEYS, type WhatsAppSocket } from '../client/runtime.ts'
import type { WhatsAppLogger } from '../logger.ts'
import { groupOps } from '../normalize/groups.ts'

const NAME_BACKFILL_DELAY_MS = 10_000
const PERIODIC_RESYNC_INTERVAL_MS = 6 * 3_600_000

/** Fetches the contact and group names that history lacks: once after the first open, and contacts periodically. */
export function startNameBackfill({
  connectedSocket,
  time,
  logger,
  onOps,
}: {
  /** The session's socket while it is connected. */
  connectedSocket(): WhatsAppSocket | null
  time: Time
  logger: WhatsAppLogger
  onOps(ops: Iterable<Operation>): void
}): Timer {
  const resync = (socket: WhatsAppSocket | null, failure: string) =>
    socket?.resyncAppState(APP_STATE_KEYS).catch(err => logger.warn({ err }, failure))

  async function backfillNames() {
    const socket = connectedSocket()
    await resync(socket, 'whatsapp app-state resync failed')
    if (!socket || socket !== connectedSocket()) return
    try {
      const groups = await socket.fetchGroups()
      if (socket === connectedSocket()) onOps(groupOps(groups))
    } catch (err) {
      logger.warn({ err }, 'whatsapp group metadata fetch failed')
    }
  }

  const timers = [
    time.after(NAME_BACKFILL_DELAY_MS, () => void backfillNames()),
    time.every(
      PERIODIC_RESYNC_INTERVAL_MS,
      () => void resync(connectedSocket(), 'periodic whatsapp app-state resync failed'),
    ),
  ]
  return { cancel: () => timers.forEach(timer => timer.cancel()) }
}
