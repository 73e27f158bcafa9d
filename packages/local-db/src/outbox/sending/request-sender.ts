import { parseJson } from '@zenqo/contracts/json.ts'
import { systemTime } from '@zenqo/contracts/time.ts'
import { utf8ByteLength } from '@zenqo/contracts/utf8-length.ts'
import { isAboutAccess } from '../../engine/admission/access-problem.ts'
import type { AdmissionFence } from '../../engine/admission/admission-fence.ts'
import type { AdmissionSource } from '../../engine/admission/request-admission.ts'
import { requestWithAdmission } from '../../engine/admission/request-with-admission.ts'
import { asError } from '../../engine/as-error.ts'
import { REPLICATION_SCHEMA_EPOCH } from '../../schema/replication-registry.ts'
import type { OutboxOp } from '../queue/outbox-op.ts'
import { type Answer, classifyAnswer } from './classify-answer.ts'
import type { SendOutcome } from './send-outcome.ts'

const TIME_LIMIT_MS = 30_000
/** A large draft takes its time: one more second for every 50 KB. */
const TIME_LIMIT_MS_PER_BYTE = 1000 / 50_000

export interface RequestSource extends AdmissionSource {
  fence: AdmissionFence
}

/** Posts a change to the server, in the name of the account that made it. */
export async function sendRequest(
  source: RequestSource,
  op: OutboxOp,
  signal: AbortSignal,
  classify: (answer: Answer) => SendOutcome = classifyAnswer,
): Promise<SendOutcome> {
  const { fence, origin, time = systemTime } = source
  const body = JSON.stringify({ payload: op.payload, workspaceId: op.workspaceId })
  const limit = new AbortController()
  const timer = time.after(TIME_LIMIT_MS + utf8ByteLength(body) * TIME_LIMIT_MS_PER_BYTE, () =>
    limit.abort(new Error('The server took too long to answer')),
  )
  try {
    const stamp = fence.capture()
    if (op.workspaceId !== fence.admission.workspaceId) throw new Error('The change belongs to another workspace')
    const { response } = await requestWithAdmission(source, `${origin}/api/sync/${encodeURIComponent(op.op)}`, {
      method: 'POST',
      credentials: 'same-origin',
      headers: {
        'content-type': 'application/json',
        'accept-schema-version': String(REPLICATION_SCHEMA_EPOCH),
        'x-correlation-id': op.id,
        'x-idempotency-key': op.idempotencyKey,
      },
      body,
      signal: AbortSignal.any([signal, limit.signal]),
    })
    const text = await response.text()
    const isWebPage = text !== '' && /^text\/html\b/i.test(response.headers.get('content-type') ?? '')
    const answer = { status: response.status, body: parseJson(text), isWebPage }
    fence.assert(stamp)
    if (isAboutAccess(answer.body)) return { kind: 'transient', message: 'The server refused access' }
    return classify(answer)
  } catch (error) {
    return { kind: 'transient', message: asError(error).message || 'network error' }
  } finally {
    timer.cancel()
  }
}
