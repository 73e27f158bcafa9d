import { asError } from '../as-error.ts'

const ABORT_CLOSE_FAILED = 'LOCAL_DB_ABORT_CLOSE_FAILED'

export const openAborted = () => new Error('local database open aborted')

/** The engine that opened after the abort is still open, so its store must not be deleted. */
export const abortCloseFailure = (cause: unknown) =>
  Object.assign(new Error('local database opened after abort but could not be closed', { cause }), {
    code: ABORT_CLOSE_FAILED,
  })

export const isLocalDbAbortCloseFailure = (error: unknown) =>
  error instanceof Error && 'code' in error && error.code === ABORT_CLOSE_FAILED

/**
 * Has an opening end with the signal. An engine that opens after the abort is closed again. `onAbort` can hurry that,
 * and `waitForCloseOnAbort` says whether the call rejects only then.
 */
export function awaitAbortableOpen<T extends { close(): Promise<void> }>(
  opening: Promise<T>,
  signal?: AbortSignal,
  onAbort = () => {},
  waitForCloseOnAbort = false,
): Promise<T> {
  if (!signal) return opening
  return new Promise((resolve, reject) => {
    function abort() {
      onAbort()
      if (!waitForCloseOnAbort) reject(openAborted())
    }
    if (signal.aborted) abort()
    else signal.addEventListener('abort', abort, { once: true })

    opening
      .finally(() => signal.removeEventListener('abort', abort))
      .then(async engine => {
        if (!signal.aborted) return resolve(engine)
        try {
          await engine.close()
        } catch (error) {
          return reject(abortCloseFailure(error))
        }
        reject(openAborted())
      })
      .catch(error => reject(asError(error)))
  })
}
