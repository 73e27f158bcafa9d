import type { HookedRequest, RequestVerdict } from '../../desktop-shell.ts'
import { ignoreGone, type Target } from '../browser/connection.ts'

export interface RequestWatch {
  /** Null lets every request pass without asking. */
  hook: ((request: HookedRequest) => RequestVerdict) | null
  onCompleted: (request: { url: string; method: string; status: number }) => void
  /** The address as the host knows it. */
  toHost: (url: string) => string
}

/** Watches what a page or a worker asks of servers. */
export async function watchRequests(target: Target, watch: RequestWatch): Promise<void> {
  const methods = new Map<string, string>()
  target.on('Network.requestWillBeSent', ({ requestId, request }) => methods.set(requestId, request.method))
  target.on('Network.loadingFailed', ({ requestId }) => methods.delete(requestId))
  target.on('Network.responseReceived', ({ requestId, response }) => {
    const method = methods.get(requestId) ?? 'GET'
    methods.delete(requestId)
    watch.onCompleted({ url: watch.toHost(response.url), method, status: response.status })
  })
  // The host reads no bodies here, so the browser needs to keep none.
  const answered = [target.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 })]
  if (watch.hook) answered.push(judgeRequests(target, watch))
  await Promise.all(answered)
}

/** Asks the hook about every request from now on, each redirect included. */
export function judgeRequests(target: Target, watch: RequestWatch): Promise<void> {
  target.on('Fetch.requestPaused', ({ requestId, request, resourceType }) => {
    const verdict = watch.hook?.({
      url: watch.toHost(request.url),
      method: request.method,
      resourceType: resourceType.toLowerCase(),
      headers: request.headers,
    })
    const answer =
      verdict?.kind === 'cancel'
        ? target.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
        : target.send('Fetch.continueRequest', {
            requestId,
            ...(verdict?.kind === 'rewrite' && { headers: asEntries(verdict.headers) }),
          })
    answer.catch(ignoreGone)
  })
  return target.send('Fetch.enable', {})
}

const asEntries = (headers: Record<string, string>) => Object.entries(headers).map(([name, value]) => ({ name, value }))
