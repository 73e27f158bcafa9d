import { dueSyncWork } from '@zenqo/contracts/devices/fleet.ts'
import { errorMessage } from '@zenqo/contracts/error-message.ts'
import { type DaemonContext, DEVICE_JOBS, ENRICHMENT, RESYNC_CHECK, syncReady } from '../context.ts'
import type { Enrichment } from '../enrichment/enrichment.ts'
import type { FirstPass } from '../enrichment/first-pass.ts'
import type { Resync } from '../resync/resync.ts'
import type { CompanyReadGate } from './company-read-gate.ts'
import { exportOwnProfile } from './own-profile.ts'
import { createSyncDueRunner } from './sync-due-runner.ts'

/** Returns the function that turns the `sync` of a fleet poll's answer into work. It never rejects. */
export function createSyncDirective(
  context: DaemonContext,
  deps: { resync: Resync; enrichment: Enrichment; firstPass: FirstPass; companyGate: CompanyReadGate },
) {
  const { scheduler, devlog } = context
  const { resync } = deps
  const job = (name: string) => ({ isBusy: () => scheduler.isRunning(name), start: () => scheduler.kick(name) })
  const runDueWork = createSyncDueRunner({
    now: context.time.monotonic,
    isReady: () => syncReady(context),
    onError: (work, error) =>
      devlog(`[daemon] ${work === 'self' ? 'own profile export' : work} failed: ${errorMessage(error)}`),
    hooks: {
      self: { isBusy: () => false, start: () => exportOwnProfile(context) },
      connections: {
        isBusy: () => scheduler.isRunning(RESYNC_CHECK) || (resync.retryInMs() ?? 0) > 0,
        start: resync.force,
      },
      // A resync ends with a profile run of its own.
      profiles: { isBusy: () => scheduler.isRunning(RESYNC_CHECK), start: deps.enrichment.resumeProfileRead },
      companies: job(ENRICHMENT),
      messages: job(DEVICE_JOBS),
    },
  })

  return async (sync: unknown): Promise<void> => {
    const due = dueSyncWork(sync)
    deps.companyGate.note(due)
    await deps.firstPass
      .adopt(sync)
      .catch(error => devlog(`[daemon] first pass adoption failed: ${errorMessage(error)}`))
    await runDueWork(due)
  }
}
