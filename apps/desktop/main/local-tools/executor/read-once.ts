import { err } from '@zenqo/contracts/result.ts'
import { type AtomicReadOutcome, failed } from '../../linkedin/atomic/outcome.ts'
import type { CommittedMarker } from '../markers/marker.ts'
import type { Run } from './settle.ts'

const SESSION_FAILURE_CODES = {
  no_session: 'no_session',
  unreadable_identity: 'session_binding_mismatch',
  unavailable: 'execute_error',
} as const

/** Makes the read between two checks of credential and cookie. What was read across a change of either is dropped. */
export async function readOnce(
  run: Run,
  { envelope, sessionFingerprint }: CommittedMarker,
): Promise<AtomicReadOutcome> {
  const check = async () =>
    run.credentials.isCurrent(run.credential)
      ? run.recheckSession(sessionFingerprint)
      : err('unreadable_identity' as const)
  const before = await check()
  if (!before.ok) return failed(SESSION_FAILURE_CODES[before.error])
  const outcome = await run.execute(envelope, before.data.csrf).catch(() => failed('execute_error'))
  const after = await check()
  return after.ok ? outcome : failed(SESSION_FAILURE_CODES[after.error])
}
