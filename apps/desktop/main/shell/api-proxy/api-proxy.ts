import { CH } from '@zenqo/contracts/desktop/channels.ts'
import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { record } from '@zenqo/contracts/json.ts'
import type { ServerClock } from '@zenqo/contracts/server-clock.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { HostMessages } from '../../../platform/desktop-shell.ts'
import type { ProductServer } from '../../server/product-server.ts'
import { createSilenceLimit } from '../../server/silence-limit.ts'
import { answerAppPage, onAppPageMessage } from '../channels/app-page.ts'
import { admit, type AdmittedRequest } from './admission.ts'
import { NETWORK_ERROR, readWhole } from './responses.ts'
import { keyOf, registerApiStreams } from './streams.ts'

/** How long the server may send nothing of what the page reads. */
const READ_SILENCE_LIMIT_MS = 120_000

interface ApiProxy {
  /** Resolves once no change of the page is on its way to the server any more. */
  whenChangesSettled(): Promise<void>
}

/** Carries the app page's calls to the product server, which its own web view would refuse to make. */
export function registerApiProxy({
  messages,
  server,
  serverClock,
  time,
}: {
  messages: HostMessages
  server: ProductServer
  serverClock: ServerClock
  time: Pick<Time, 'monotonic' | 'after'>
}): ApiProxy {
  const changes = new Set<Promise<unknown>>()
  /** By `keyOf`. */
  const reads = new Map<string, AbortController>()
  const open = async (request: AdmittedRequest, signal: AbortSignal) => {
    const requestedAt = time.monotonic()
    const response = await server.request({ ...request, signal })
    if (!response.redirected) serverClock.observe(response.headers['date'], API_ORIGIN, requestedAt)
    return response
  }

  async function read(request: AdmittedRequest, aborted: AbortSignal) {
    const silence = createSilenceLimit(time, READ_SILENCE_LIMIT_MS)
    try {
      const response = await open(request, AbortSignal.any([aborted, silence.signal]))
      return await readWhole({ ...response, body: silence.watch(response.body) })
    } finally {
      silence.stop()
    }
  }

  answerAppPage(messages, CH.API_REQUEST, async (untrusted, { content }) => {
    const request = admit(untrusted)
    if (!request.ok) return request.error
    const exchange = new AbortController()
    const isRead = request.data.method === 'GET'
    const work = isRead ? read(request.data, exchange.signal) : open(request.data, exchange.signal).then(readWhole)
    const answer = work.catch(() => NETWORK_ERROR)
    if (isRead) {
      const key = keyOf(content, record(untrusted)?.['id'])
      reads.set(key, exchange)
      void answer.then(() => reads.delete(key))
    } else {
      changes.add(answer)
      void answer.then(() => changes.delete(answer))
    }
    return answer
  })
  // The page aborts a read over the same channel as a stream.
  onAppPageMessage(messages, CH.API_STREAM_ABORT, (id, { content }) => reads.get(keyOf(content, id))?.abort())
  registerApiStreams(messages, open)

  return {
    async whenChangesSettled() {
      while (changes.size > 0) await Promise.all(changes)
    },
  }
}
