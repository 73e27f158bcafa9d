import { CH } from '@zenqo/contracts/desktop/channels.ts'
import {
  failedFetch,
  PREEMPTED_MESSAGE,
  type RunFetchRequest,
  type RunFetchResult,
} from '@zenqo/contracts/desktop/linkedin-fetch.ts'
import { errorMessage } from '@zenqo/contracts/error-message.ts'

// Runs in each page of the hidden LinkedIn window and makes the host's requests with that page's cookies. It exposes
// nothing to LinkedIn's own scripts.

const running = new Map<number, AbortController>()

async function runFetch({ id, url, method, headers, body, timeoutMs }: RunFetchRequest): Promise<RunFetchResult> {
  const controller = new AbortController()
  running.set(id, controller)
  const timer = setTimeout(() => controller.abort(), timeoutMs)
  try {
    const { signal } = controller
    const response = await fetch(url, { method, headers, body: body ?? null, signal, mode: 'same-origin' })
    return {
      id,
      status: response.status,
      ok: response.ok,
      redirected: response.redirected || response.type === 'opaqueredirect',
      finalUrl: response.url,
      contentType: response.headers.get('content-type') ?? '',
      text: await response.text(),
    }
  } catch (error) {
    return failedFetch(id, errorMessage(error))
  } finally {
    clearTimeout(timer)
    if (running.get(id) === controller) running.delete(id)
  }
}

shellMessages.on(CH.LI_RUN_FETCH, async request => {
  shellMessages.send(CH.LI_RUN_FETCH_RESULT, await runFetch(request as RunFetchRequest))
})

shellMessages.on(CH.LI_RUN_FETCH_ABORT, message => {
  running.get((message as { id: number }).id)?.abort(new DOMException(PREEMPTED_MESSAGE, 'AbortError'))
})
