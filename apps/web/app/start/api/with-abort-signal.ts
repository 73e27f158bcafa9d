import { asError } from '@zenqo/local-db/engine/as-error.ts'

/** Settles as `pending` does, unless the signal aborts first. What was begun goes on. */
export function withAbortSignal<Value>(pending: Promise<Value>, signal: AbortSignal): Promise<Value> {
  return new Promise((resolve, reject) => {
    const abort = () => reject(abortError())
    if (signal.aborted) abort()
    signal.addEventListener('abort', abort, { once: true })
    pending.then(resolve, failure => reject(asError(failure))).finally(() => signal.removeEventListener('abort', abort))
  })
}

export const abortError = () => new DOMException('The operation was aborted.', 'AbortError')
