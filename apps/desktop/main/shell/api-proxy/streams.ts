import type { ApiProxyResponse, ApiStreamEvent, ApiStreamStart } from '@zenqo/contracts/desktop/api-proxy.ts'
import { CH } from '@zenqo/contracts/desktop/channels.ts'
import type { HostMessages, WebContent } from '../../../platform/desktop-shell.ts'
import type { ProductServerResponse } from '../../server/product-server.ts'
import { onAppPageMessage, isZoneA } from '../channels/app-page.ts'
import { REFUSALS } from '../channels/refusals.ts'
import { whenDocumentGone } from '../window/when-document-gone.ts'
import { admit, type AdmittedRequest } from './admission.ts'
import { copyForPage, headOf, NETWORK_ERROR, readWhole, refuse } from './responses.ts'

const MAX_OPEN_STREAMS_PER_SENDER = 16
const MAX_ID_LENGTH = 64

/** Event streams reach the page piece by piece, for as long as the document that asked for them is there. */
export function registerApiStreams(
  messages: HostMessages,
  open: (request: AdmittedRequest, signal: AbortSignal) => Promise<ProductServerResponse>,
): void {
  /** By `keyOf`. */
  const streams = new Map<string, { page: WebContent; end(): void }>()

  messages.handle(CH.API_STREAM_START, async (sender, id, untrusted): Promise<ApiStreamStart> => {
    if (typeof id !== 'string' || id.length > MAX_ID_LENGTH) return buffered(refuse(400, 'bad stream id'))
    if (!isZoneA(sender)) return REFUSALS[CH.API_STREAM_START]
    const request = admit(untrusted)
    if (!request.ok) return buffered(request.error)

    const page = sender.content
    const key = keyOf(page, id)
    const ofPage = [...streams.values()].filter(stream => stream.page.id === page.id)
    if (streams.has(key) || ofPage.length >= MAX_OPEN_STREAMS_PER_SENDER) {
      return buffered(refuse(429, 'too many open streams'))
    }

    const exchange = new AbortController()
    const forget = whenDocumentGone(page, end)
    function close() {
      forget()
      // By now the page may have a new stream under this id.
      if (streams.get(key)?.end === end) streams.delete(key)
    }
    function end() {
      close()
      exchange.abort()
    }
    streams.set(key, { page, end })
    const push = (event: ApiStreamEvent) => {
      if (!exchange.signal.aborted && !page.isDestroyed) page.send(CH.API_STREAM_EVENT, event)
    }

    try {
      const response = await open(request.data, exchange.signal)
      const head = headOf(response)
      if (!head.contentType.toLowerCase().startsWith('text/event-stream')) {
        const result = await readWhole(response)
        close()
        return buffered(result)
      }
      void relay(response.body, id, push, close)
      return { kind: 'stream', ...head }
    } catch {
      close()
      return buffered(NETWORK_ERROR)
    }
  })

  onAppPageMessage(messages, CH.API_STREAM_ABORT, (id, { content }) => {
    if (typeof id === 'string') streams.get(keyOf(content, id))?.end()
  })
}

async function relay(
  body: AsyncIterable<Uint8Array>,
  id: string,
  push: (event: ApiStreamEvent) => void,
  close: () => void,
) {
  let type: 'end' | 'error' = 'end'
  try {
    for await (const chunk of body) push({ id, type: 'chunk', chunk: copyForPage(chunk) })
  } catch {
    type = 'error'
  }
  close()
  push({ id, type })
}

/** Each page chooses the ids of its own requests, so two pages may use the same one. */
export const keyOf = (page: WebContent, id: unknown) => `${page.id}:${id}`

const buffered = (result: ApiProxyResponse): ApiStreamStart => ({
  kind: 'buffered',
  result,
})
