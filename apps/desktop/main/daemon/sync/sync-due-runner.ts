import type { FleetSyncWork } from '@zenqo/contracts/devices/fleet.ts'

/** Work that ended less than this long ago is not started again, however often the server lists it. */
export const DUE_RESTART_FLOOR_MS = 900_000

interface SyncWorkHooks {
  /** The work is already going on another path. */
  isBusy(): boolean
  /** Settles when the work ends. */
  start(): Promise<void>
}

/** Starts the due work that is not going already. The runner resolves with what it started. */
export function createSyncDueRunner(host: {
  now(): number
  isReady(): boolean
  hooks: Record<FleetSyncWork, SyncWorkHooks>
  onError(work: FleetSyncWork, error: unknown): void
}) {
  /** Infinite while the work runs. */
  const heldUntil = new Map<FleetSyncWork, number>()

  async function start(work: FleetSyncWork) {
    heldUntil.set(work, Infinity)
    await host.hooks[work].start().catch(error => host.onError(work, error))
    heldUntil.set(work, host.now() + DUE_RESTART_FLOOR_MS)
  }

  return async (due: FleetSyncWork[]): Promise<FleetSyncWork[]> => {
    if (!host.isReady()) return []
    const idle = due.filter(work => host.now() >= (heldUntil.get(work) ?? 0) && !host.hooks[work].isBusy())
    // The server should know who the user is before it hears of the network.
    if (idle.includes('self')) await start('self')
    for (const work of idle) if (work !== 'self') void start(work)
    return idle
  }
}
