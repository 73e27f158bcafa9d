import type { ApiProxyRequest, ApiStreamEvent } from '@zenqo/contracts/desktop/api-proxy.ts'
import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'
import { responseWith, toFetchResponse } from './responses.ts'
import { abortError, withAbortSignal } from './with-abort-signal.ts'

let streamSequence = 0

/** Returns as soon as the server has begun its answer, and hands on the pieces as they come. */
export async function streamedFetch(
  host: Pick<ZenqoDesktop, 'apiStreamStart' | 'apiStreamAbort'>,
  request: ApiProxyRequest,
  signal: AbortSignal,
): Promise<Response> {
  if (signal.aborted) throw abortError()
  const id = `${Date.now()}-${++streamSequence}`

  /** The first ending wins. */
  let finished = false
  const finish = (end: () => void) => {
    if (finished) return
    finished = true
    signal.removeEventListener('abort', abort)
    end()
  }
  const abort = () =>
    finish(() => {
      host.apiStreamAbort(id)
      controller.error(abortError())
    })
  signal.addEventListener('abort', abort)

  let controller!: ReadableStreamDefaultController<Uint8Array>
  const body = new ReadableStream<Uint8Array>({
    start(opened) {
      controller = opened
    },
    cancel: () => finish(() => host.apiStreamAbort(id)),
  })
  // Pieces can come before the answer to the start does.
  const handleEvent = (event: ApiStreamEvent) => {
    if (event.type === 'end') finish(() => controller.close())
    else if (event.type === 'error') finish(() => controller.error(new TypeError('network error')))
    else if (!finished) controller.enqueue(event.chunk.slice())
  }

  try {
    const start = await withAbortSignal(host.apiStreamStart(id, request, handleEvent), signal)
    if (start.kind === 'stream') return responseWith(start, body)
    finish(() => {})
    return toFetchResponse(start.result)
  } catch (error) {
    finish(() => {})
    throw error
  }
}
