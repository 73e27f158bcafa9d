import type { HookedRequest, RequestVerdict } from '../../desktop-shell.ts'
import { ignoreGone, type Target } from '../browser/connection.ts'

/** Reports each response that a page or a worker gets. */
export async function reportAnswers(
  target: Target,
  report: (request: { url: string; method: string; status: number }) => void,
): Promise<void> {
  const methods = new Map<string, string>()
  target.on('Network.requestWillBeSent', ({ requestId, request }) => methods.set(requestId, request.method))
  target.on('Network.loadingFailed', ({ requestId }) => methods.delete(requestId))
  target.on('Network.responseReceived', ({ requestId, response: { url, status } }) => {
    const method = methods.get(requestId) ?? 'GET'
    methods.delete(requestId)
    report({ url, method, status })
  })
  // The host reads no bodies here, so the browser needs to keep none.
  await target.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 })
}

/** Asks about every request of a page or a worker before it leaves, each redirect included. */
export async function judgeRequests(target: Target, judge: (request: HookedRequest) => RequestVerdict): Promise<void> {
  target.on('Fetch.requestPaused', ({ requestId, request: { url, method, headers }, resourceType }) => {
    const verdict = judge({ url, method, resourceType: resourceType.toLowerCase(), headers })
    const answer =
      verdict.kind === 'cancel'
        ? target.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
        : target.send('Fetch.continueRequest', {
            requestId,
            ...(verdict.kind === 'rewrite' && { headers: asEntries(verdict.headers) }),
          })
    answer.catch(ignoreGone)
  })
  await target.send('Fetch.enable', {})
}

const asEntries = (headers: Record<string, string>) => Object.entries(headers).map(([name, value]) => ({ name, value }))
