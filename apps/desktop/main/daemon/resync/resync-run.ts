import { errorMessage } from '@zenqo/contracts/error-message.ts'
import type { ConnectionsSyncDeps, ConnectionsSyncOutcome } from '../../linkedin/sweep/connections-sync.ts'
import type { Owner } from '../account.ts'
import { type DaemonContext, needsReconnect } from '../context.ts'
import type { Enrichment } from '../enrichment/enrichment.ts'
import type { FirstPass } from '../enrichment/first-pass.ts'
import { presenceFingerprint } from '../readiness/evidence.ts'
import type { ReadinessMonitor } from '../readiness/monitor.ts'
import { sweepNetwork } from './network-sweep.ts'
import { prepareSweepPass, type SweepPass } from './sweep-pass.ts'

export const LAST_SYNC_KEY = 'connections:last-sync'
export const RETRY_SHORTLY_DETAIL = 'will retry shortly'
const SWEEP_DETAIL = 'refreshing your network'
const RESYNC_INTERVAL_MS = 86_400_000
const MAX_PASS_RETRIES = 3

/** One run of the resync job, as far as it has come. */
export interface ResyncRun {
  signal: AbortSignal
  /** Whether a sweep was forced. Asking uses that request up, so a run that is turned away never asks. */
  takeForce(): boolean
  /** Runs in a row that have failed before it. */
  failures: number
  isSweeping: boolean
  /** The sweep has completed. */
  captured: boolean
  /** The pass of a completed sweep, until the server has sealed it. A retry only repeats that. */
  unsealed: { sweepId: string; contactsSent: number; sweptAt: number } | null
}

export interface ResyncRunDeps {
  readiness: ReadinessMonitor
  firstPass: FirstPass
  enrichment: Pick<Enrichment, 'enrichProfiles'>
  fetchConnectionsPage: ConnectionsSyncDeps['fetchConnectionsPage']
}

/**
 * "failed" and "unidentified" ask for a retry soon, and "paused" for one once LinkedIn may be read again; after "ended"
 * the next hourly check is early enough.
 */
export type ResyncEnding = 'completed' | 'failed' | 'unidentified' | 'paused' | 'ended'

/** Sweeps the network when that is forced or due. The caller holds the automation lease. */
export async function runResync(context: DaemonContext, deps: ResyncRunDeps, run: ResyncRun): Promise<ResyncEnding> {
  const { account, status, store, time, devlog } = context
  const { readiness } = deps
  const isPaused = async () => (await context.engine.throttlePause.leftMs()) > 0

  async function admit(): Promise<Owner | null> {
    await account.restored
    if (account.isDisconnected() || !(await account.hasSyncAccess())) return null
    const owner = account.beginWork(run.signal)
    const { accountConnection, state } = status.get()
    if (!owner) {
      status.setState('idle', 'sign in to zenqo to start capturing')
      return null
    }
    if (accountConnection === 'rejected') {
      devlog('[daemon] sweep skipped — device credential refused')
      return null
    }
    if (state === 'needs-reconnect' || (await isSignedOut())) {
      await readiness.refresh()
      return null
    }
    const isWanted = run.takeForce() || (await isDue())
    return isWanted ? owner : null
  }
  const isSignedOut = async () => (await context.engine.readiness.credentials()).kind === 'absent'
  async function isDue() {
    const ageMs = time.now() - (Number(await store.get(LAST_SYNC_KEY)) || 0)
    // The clock was ahead when a sync from the future was stored.
    return ageMs < 0 || ageMs >= RESYNC_INTERVAL_MS
  }

  /** Leaves alone what a checkpoint, a connect or a disconnect has put there since. */
  function endStatus(detail: string) {
    if (status.get().state === 'syncing' && status.get().detail === SWEEP_DETAIL) status.setState('idle', detail)
  }

  async function sweep(owner: Owner, pass: SweepPass | null): Promise<ResyncEnding> {
    // Reading the member may have met a checkpoint, after which LinkedIn gets no further request.
    if (!owner.owns() || needsReconnect(context)) return 'ended'
    status.setState('syncing', SWEEP_DETAIL)
    const { unsealed } = run
    const isUnsealedPass = pass?.isActive() && pass.context.sweepId === unsealed?.sweepId
    if (unsealed && isUnsealedPass && time.monotonic() - unsealed.sweptAt < RESYNC_INTERVAL_MS) {
      return complete(owner, pass, { pagesFetched: 0, contactsSent: unsealed.contactsSent })
    }
    run.isSweeping = true
    const onCheckpoint = readiness.raiseCheckpoint
    const outcome = await sweepNetwork(context, { ...deps, owner, pass, onCheckpoint })
    run.isSweeping = false
    run.captured = outcome.status === 'completed'
    const { pagesFetched, contactsSent, dropped } = outcome
    devlog(`[daemon] sync ${outcome.status} pages=${pagesFetched} sent=${contactsSent} dropped=${dropped}`)

    if (run.captured && owner.owns()) {
      run.unsealed = pass && { sweepId: pass.context.sweepId, contactsSent, sweptAt: time.monotonic() }
      return complete(owner, pass, outcome)
    }
    if (!owner.owns()) return 'ended'
    if (outcome.status === 'budget-exhausted' && (await isPaused())) return 'paused'
    return outcome.status === 'error' ? 'failed' : 'ended'
  }

  async function complete(
    owner: Owner,
    pass: SweepPass | null,
    { pagesFetched, contactsSent }: Pick<ConnectionsSyncOutcome, 'pagesFetched' | 'contactsSent'>,
  ): Promise<ResyncEnding> {
    await pass?.seal()
    run.unsealed = null
    const presence = await context.engine.readiness.credentials()
    if (!owner.owns()) return 'ended'
    await store.set(LAST_SYNC_KEY, String(time.now()))
    status.recordSync(contactsSent, time.now())
    // Other work may have met a checkpoint since the last page.
    if (needsReconnect(context)) return 'completed'
    // Pages that came back prove the session as well as a probe does.
    if (pagesFetched > 0) {
      readiness.recordVerdict('ready', presenceFingerprint(presence))
      status.setCheckpoint(null)
    }
    await deps.enrichment
      .enrichProfiles(owner)
      .catch(error => devlog(`[daemon] enrichment error: ${errorMessage(error)}`))
    endStatus('up to date')
    return 'completed'
  }

  let pass: SweepPass | null = null
  try {
    const owner = await admit()
    if (!owner) return 'ended'
    if (await isPaused()) return 'paused'
    pass = await prepareSweepPass(context, owner)
    // Later sweeps export only who has changed, so a first pass can begin with the first one alone.
    if (!pass && run.failures < MAX_PASS_RETRIES && !(await store.get(LAST_SYNC_KEY))) return 'unidentified'
    return await sweep(owner, pass)
  } catch (error) {
    devlog(`[daemon] sync threw: ${errorMessage(error)}`)
    return 'failed'
  } finally {
    run.isSweeping = false
    endStatus(RETRY_SHORTLY_DETAIL)
    await pass?.forgetIfUnopened().catch(error => devlog(`[daemon] first pass not forgotten: ${errorMessage(error)}`))
  }
}
