import { randomUUID } from 'node:crypto'
import type { InitialEnrichmentContext } from '@zenqo/contracts/linkedin/first-pass.ts'
import { EMPTY_ENRICHMENT_STATE } from '../../linkedin/enrichment/run-state.ts'
import type { Owner } from '../account.ts'
import type { DaemonContext } from '../context.ts'
import { isOwnedBy, newFirstPass, NO_FIRST_PASS, openEnrichmentState } from '../enrichment/stored-state.ts'
import { retryCall } from './retry-call.ts'

export const HASH_CACHE_KEY = 'connections:bulk-hash-cache'

/** The first pass as a sweep sees it: offered to the server with each export, and active once the server takes it. */
export interface SweepPass {
  readonly context: InitialEnrichmentContext
  isActive(): boolean
  activate(): Promise<void>
  /** The sweep is complete: nobody joins an active pass any more, and one that the server never took is dropped. */
  seal(): Promise<void>
  /** Drops a pass that this sweep made up and the server never took. */
  forgetIfUnopened(): Promise<void>
}

/**
 * Continues the member's stored or parked pass, or begins a new one. Null when there is none and LinkedIn does not say who
 * is signed in.
 */
export async function prepareSweepPass(daemon: DaemonContext, owner: Owner): Promise<SweepPass | null> {
  const stored = openEnrichmentState(daemon.store, owner)
  const former = await stored.read()
  if (former.initialOwner && !isOwnedBy(former, owner)) await stored.write(EMPTY_ENRICHMENT_STATE)
  const parked = (await stored.read()).initialContext ? null : await stored.takeParked()
  if (parked) await stored.update({ ...parked, isRunning: false })

  const state = await stored.read()
  const self = await daemon.member.read()
  const isNew = !state.initialContext || (self.ok && state.initialContext.sourceProfileUrn !== self.data.fsdProfileUrn)
  // Another member's sweep has exported the people whom both know, but under that member's pass. Without the hashes
  // they are exported again.
  if (state.initialContext && isNew && owner.owns()) await daemon.store.set(HASH_CACHE_KEY, '')
  const context = isNew ? await beginPass() : state.initialContext
  if (!context) return null
  let isActive = !isNew && state.isRunning

  async function beginPass() {
    if (!self.ok) return null
    const context = { sweepId: randomUUID(), sourceProfileUrn: self.data.fsdProfileUrn }
    await stored.update({ ...newFirstPass(context, owner), isRunning: false, processed: 0, errors: 0 })
    return context
  }
  const dropUnlessRunning = async () => {
    if (!(await stored.read()).isRunning) await stored.updatePass(context.sweepId, NO_FIRST_PASS)
  }

  return {
    context,
    isActive: () => isActive,
    async activate() {
      isActive = true
      await stored.updatePass(context.sweepId, { isRunning: true })
    },
    async seal() {
      const send = () => owner.server.enrichInitialBatch({ ...context, operation: 'seal' })
      if (isActive) await retryCall(daemon, owner, send)
      else await dropUnlessRunning()
    },
    async forgetIfUnopened() {
      if (isNew && !isActive) await dropUnlessRunning()
    },
  }
}
