/*
 * Checks which errors reportError sends, and with which attributes.
 */
import { expect, test, vi } from 'vitest'
import { reportError } from './report-error.ts'

const failure = (message: string, more: object) => Object.assign(new Error(message), more)

// The last case blanks its stack: a real one could contain this package's path, which matches the
// "local-db" pattern, and the error would be reported.
test.each([
  ['LocalDB is gone', { stage: 'open', error_code: 'unknown' }],
  [
    failure('broken', { stack: 'at migrate (sync_position.ts)', code: 'E1', correlationId: 'c' }),
    { stage: 'migrate', error_code: 'E1', correlation_id: 'c' },
  ],
  [failure('a button failed', { stack: '' }), null],
])('%s', (error, attributes) => {
  const send = vi.fn()
  reportError(error, send)
  expect(send.mock.calls).toEqual(attributes ? [['error_engine_init_failure', attributes]] : [])
})
