/*
 * Runs one device job op and returns its outcome. Profile and messaging ops go to the direct
 * reads, which build their own receipts; the rest become an atomic read envelope, are run through
 * deps.run, and have their result or error code translated into a receipt and result here.
 */
import type { DeviceJobOp, DeviceJobReceipt } from '@zenqo/contracts/devices/device-jobs.ts'
import type { AtomicReadEnvelope } from '@zenqo/contracts/linkedin/atomic-read/requests.ts'
import type { AtomicReadErrorCode } from '@zenqo/contracts/linkedin/atomic-read/results.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { AtomicReadOutcome } from '../../../linkedin/atomic/outcome.ts'
import { resultOfAtomicRead } from './atomic-results.ts'
import type { DeviceJobReads } from './direct/reads.ts'
import { envelopeForDeviceJobOp } from './envelopes.ts'
import { type DeviceJobOpOutcome, durationSince, failure, type OpResult, settled, transient } from './outcome.ts'

interface OpDeps {
  run(envelope: AtomicReadEnvelope): Promise<AtomicReadOutcome>
  reads: DeviceJobReads
  time: Pick<Time, 'now'>
}

/**
 * The receipt's classification, paired with the result posted beside it.
 */
type Refusal = [DeviceJobReceipt['classification'], OpResult]

/**
 * Only a short, code-like value is copied into the receipt. A missing code becomes '' below, fails
 * this pattern and is left out.
 */
const PROVIDER_CODE = /^[\w.:-]{1,80}$/
const NO_SESSION: Refusal = ['restricted', { outcome: 'signed_out' }]
/** Any other code is a plain failure. */
const REFUSALS: Partial<Record<AtomicReadErrorCode, Refusal>> = {
  unsupported_page: ['unsupported_page', { outcome: 'unsupported_page' }],
  checkpoint_required: ['challenge', { outcome: 'challenge' }],
  rate_limited: ['rate_limited', { outcome: 'rate_limited' }],
  no_session: NO_SESSION,
  session_binding_mismatch: NO_SESSION,
  session_restarted: NO_SESSION,
  profile_not_found: ['not_found', { outcome: 'not_found' }],
  unrecognized_response: ['malformed', failure('unrecognized_response')],
}

export const isMessageOp = ({ op }: DeviceJobOp) => op === 'message_conversations' || op === 'message_page'

export async function executeDeviceJobOp(op: DeviceJobOp, deps: OpDeps): Promise<DeviceJobOpOutcome> {
  switch (op.op) {
    case 'profiles':
      return deps.reads.profiles(op.urns)
    case 'message_conversations':
      // Null must become undefined: the read compares with undefined to recognise a later page, so
      // a null would make a first page look like a continuation.
      return deps.reads.conversations(op.before ?? undefined, op.cursor ?? undefined)
    case 'message_page':
      return deps.reads.messages(op.conversationUrn, op.cursor ?? undefined)
    default:
      return executeAtomicOp(op, deps)
  }
}

async function executeAtomicOp(op: DeviceJobOp, { run, time }: OpDeps): Promise<DeviceJobOpOutcome> {
  const envelope = envelopeForDeviceJobOp(op)
  // No read is started for an op without an envelope, so the receipt carries no duration.
  if (!envelope) return settled({ classification: 'unknown' }, failure('unsupported_op'))

  const startedAt = time.now()
  const read = await run(envelope)
  const { providerCode = '' } = read
  const measured = {
    ...(PROVIDER_CODE.test(providerCode) && { providerCode }),
    durationMs: durationSince(startedAt, time),
  }
  if (read.ok) return settled({ classification: 'available', ...measured }, resultOfAtomicRead(op, read.resultJson))
  // Handled before the table lookup, which would otherwise settle a cancelled read as a final
  // failure instead of leaving it open to another attempt.
  if (read.errorCode === 'cancelled') return transient('cancelled')
  // A code that is not in the table keeps its own name as the failure code, classified as
  // 'unknown'.
  const [classification, result]: Refusal = REFUSALS[read.errorCode] ?? ['unknown', failure(read.errorCode)]
  return settled({ classification, ...measured }, result)
}
