import type { WebContent } from '../../desktop-shell.ts'
import type { Simulated } from '../../simulated/simulated.ts'
import type { Addresses } from '../addresses.ts'
import { ignoreGone, type Target } from '../browser/connection.ts'
import { describeNetError } from './net-errors.ts'

type Events = Pick<Simulated<WebContent>, 'onNavigationStarted' | 'onDomReady' | 'onLoadFinished' | 'onLoadFailed'>

export interface Documents {
  /** Settles when the new document has finished loading; rejects when it fails or another one takes its place. */
  load(browserUrl: string): Promise<void>
}

/** Follows the documents that the main frame of a page shows, one after the other. */
export async function followDocuments(
  target: Target,
  around: { mainFrameId: string; events: Events; addresses: Addresses; onPainted: () => void },
): Promise<Documents> {
  const { mainFrameId, events } = around
  const { toHost } = around.addresses
  const documents = new Map<string, Outcome>()
  let currentId = ''
  /** A failure of the host's own load is reported by `load`, which knows the reason. */
  let isHostLoading = false
  let isFirstLoad = true

  const outcomeOf = (loaderId: string) => {
    const known = documents.get(loaderId) ?? createOutcome()
    documents.set(loaderId, known)
    return known
  }

  target.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
    const isSameDocument = /sameDocument/i.test(navigationType)
    events.onNavigationStarted.fire({ url: toHost(url), isMainFrame: frameId === mainFrameId, isSameDocument })
  })
  target.on('Page.frameNavigated', ({ frame }) => {
    if (frame.parentId) return
    documents.get(currentId)?.settle('replaced')
    // An error page is none of the application's documents.
    currentId = frame.unreachableUrl === undefined ? frame.loaderId : ''
    if (!currentId && !isHostLoading) fail(frame.unreachableUrl!, 'ERR_FAILED')
  })
  target.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => {
    if (frameId !== mainFrameId || loaderId !== currentId) return
    if (name === 'DOMContentLoaded') events.onDomReady.fire()
    // A minimised window paints, but never reports it.
    if (name === 'firstPaint' || name === 'load') around.onPainted()
    if (name !== 'load') return
    outcomeOf(loaderId).settle('finished')
    events.onLoadFinished.fire()
  })
  void target.gone.then(() => documents.get(currentId)?.settle('replaced'))
  await target.send('Page.setLifecycleEventsEnabled', { enabled: true })

  function fail(url: string, errorText: string): Error {
    const { code, description } = describeNetError(errorText)
    events.onLoadFailed.fire({ code, description, url: toHost(url), isMainFrame: true })
    return new Error(`${description} (${code}) loading ${toHost(url)}`)
  }

  return {
    async load(url) {
      isHostLoading = true
      try {
        const { loaderId, errorText } = await target.send('Page.navigate', { url })
        if (errorText) throw fail(url, errorText)
        // Without a new document, only the fragment changed.
        if (loaderId && (await outcomeOf(loaderId).settled) === 'replaced') throw fail(url, 'ERR_ABORTED')
        // Otherwise the back button would lead to the blank page with which every window begins.
        if (isFirstLoad) await target.send('Page.resetNavigationHistory').catch(ignoreGone)
        isFirstLoad = false
      } finally {
        isHostLoading = false
      }
    },
  }
}

interface Outcome {
  settled: Promise<'finished' | 'replaced'>
  settle(outcome: 'finished' | 'replaced'): void
}

function createOutcome(): Outcome {
  const outcome = {} as Outcome
  outcome.settled = new Promise(resolve => (outcome.settle = resolve))
  return outcome
}
