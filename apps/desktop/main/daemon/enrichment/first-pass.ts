import { isSameJson } from '@zenqo/contracts/json.ts'
import { InitialEnrichmentContext } from '@zenqo/contracts/linkedin/first-pass.ts'
import { z } from 'zod'
import {
  BATCH_GAP_MS,
  InitialProfileReadDeferred,
  runInitialProfileBatchTick,
} from '../../linkedin/enrichment/first-pass-tick.ts'
import { type EnrichmentRunResult, toRunResult } from '../../linkedin/enrichment/run-result.ts'
import type { EnrichmentState } from '../../linkedin/enrichment/run-state.ts'
import { ENRICHMENT_TICK_DEADLINE_MS } from '../../linkedin/enrichment/tick-loop.ts'
import { withGap } from '../../linkedin/pacing/read-pace.ts'
import { ReadsPausedError, voyagerStatusOf } from '../../linkedin/voyager-error.ts'
import type { Owner } from '../account.ts'
import { type DaemonContext, ENRICHMENT, syncReady } from '../context.ts'
import { DUE_RESTART_FLOOR_MS } from '../sync/sync-due-runner.ts'
import { isOwnedBy, newFirstPass, openEnrichmentState } from './stored-state.ts'

const NamesPass = z.object({ pass: InitialEnrichmentContext.strip() })
const RESTART = { isRunning: true, processed: 0, errors: 0 }

/** The batch reading of a whole network's profiles, after a sweep has told the server who is in it. */
export interface FirstPass {
  /** One tick of the stored pass. A pass that stops is parked. */
  tick(owner: Owner, maxBatches?: number): Promise<EnrichmentRunResult>
  /** Sets the stored or the parked pass running again. */
  unpark(owner: Owner): Promise<void>
  /** Takes up the pass that a fleet poll's `sync` names. Resolves with false when nothing changed. */
  adopt(sync: unknown): Promise<boolean>
}

export function createFirstPass(context: DaemonContext): FirstPass {
  const { account, member, store, clock, devlog } = context
  const fetchProfiles = withGap(context, BATCH_GAP_MS, context.engine.client.fetchProfiles)
  let lastStop: { sweepId: string; at: number } | null = null

  /** Anything but a deferral would stop the pass, or report its profiles as unreadable. */
  async function deferWhilePaused() {
    const leftMs = await context.engine.throttlePause.leftMs()
    if (leftMs > 0) throw new InitialProfileReadDeferred(leftMs)
  }
  async function rethrow(error: unknown): Promise<never> {
    if (error instanceof ReadsPausedError) await deferWhilePaused()
    if (voyagerStatusOf(error) === 401) await member.recheck()
    throw error
  }

  async function readSourceProfileUrn() {
    const source = await member.read()
    if (!source.ok) await deferWhilePaused()
    return source.ok ? source.data.fsdProfileUrn : source
  }

  async function tick(owner: Owner, maxBatches?: number): Promise<EnrichmentRunResult> {
    const stored = openEnrichmentState(store, owner)
    const state = await stored.read()
    const pass = state.initialContext
    if (!pass || !isOwnedBy(state, owner)) return { status: 'stopped', processed: 0, errors: 0 }

    const { sweepId } = pass
    const outcome = await runInitialProfileBatchTick({
      clock,
      maxBatches,
      context: pass,
      initialProcessed: state.processed,
      checkpoint: state.pendingBatch ?? null,
      deadlineMs: ENRICHMENT_TICK_DEADLINE_MS,
      readSourceProfileUrn,
      fetchProfiles: urns => fetchProfiles(urns).catch(rethrow),
      request: owner.server.enrichInitialBatch,
      recordAnomaly: context.engine.throttlePause.recordAnomaly,
      async shouldContinue() {
        const { isRunning, initialContext } = await stored.read()
        return owner.owns() && isRunning && initialContext?.sweepId === sweepId
      },
      persist: (pendingBatch, processed) =>
        stored.updatePass(sweepId, {
          pendingBatch,
          processed,
          lastRunAt: clock.now(),
          initialContext: pendingBatch && pass,
        }),
    })

    const after = await stored.read()
    if (after.initialContext && after.initialContext.sweepId !== sweepId) {
      devlog('[daemon] first pass superseded by a newer pass')
    } else if (after.initialContext && outcome.type === 'stopped') {
      lastStop = { sweepId, at: clock.monotonic() }
      await stored.park(after)
    } else {
      const isRunning = outcome.type === 'deadline' || outcome.type === 'backoff'
      await stored.write({ ...after, isRunning, lastRunAt: clock.now() })
    }
    return toRunResult(outcome, { processed: outcome.processed, errors: 0 })
  }

  async function unpark(owner: Owner) {
    const stored = openEnrichmentState(store, owner)
    const state = await stored.read()
    if (state.initialContext) {
      if (!state.isRunning && isOwnedBy(state, owner)) await stored.update(RESTART)
      return
    }
    const parked = await stored.takeParked()
    if (parked) await stored.update({ ...parked, ...RESTART })
  }

  async function adopt(sync: unknown): Promise<boolean> {
    const pass = NamesPass.safeParse(sync).data?.pass
    const owner = account.beginWork()
    if (!pass || !owner || !syncReady(context)) return false
    // The server may still name the pass of a member who has signed out, which would replace the new one.
    const source = await member.read()
    if (source.ok && source.data.fsdProfileUrn !== pass.sourceProfileUrn) return false
    const stored = openEnrichmentState(store, owner)
    const holdsPass = (record: Pick<EnrichmentState, 'initialContext' | 'initialOwner'> | null) =>
      record !== null && isOwnedBy(record, owner) && isSameJson(record.initialContext, pass)

    const state = await stored.read()
    const isStored = holdsPass(state)
    const resumes = isStored || holdsPass(await stored.readParked())
    const hasJustStopped = lastStop?.sweepId === pass.sweepId && clock.monotonic() - lastStop.at < DUE_RESTART_FLOOR_MS
    if ((isStored && state.isRunning) || (resumes && hasJustStopped) || !owner.owns()) return false

    // The stored pass only has to run again. Taking the parked one also clears it when the new pass replaces it.
    const parked = isStored ? null : await stored.takeParked()
    await stored.update({ ...(resumes ? parked : newFirstPass(pass, owner)), ...RESTART, lastRunAt: clock.now() })
    devlog(`[daemon] first pass ${resumes ? 'resumed' : 'adopted'} from the poll`)
    void context.scheduler.kick(ENRICHMENT)
    return true
  }

  return { tick, unpark, adopt }
}
