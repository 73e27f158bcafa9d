import type { ServerRefusal } from '../server/server-calls.ts'

/** What becomes of a record that the server did not take. */
type ReceiptDisposition =
  /** It is kept and sent again; `register` asks for a fleet poll first. */
  { kind: 'pending'; register: boolean } | { kind: 'settled' | 'abandon'; reason: string }

const BY_CODE: Record<string, ReceiptDisposition> = {
  device_unbound: { kind: 'pending', register: true },
  no_onboarding_attempt: { kind: 'settled', reason: 'no onboarding attempt to bind to' },
  claim_superseded: { kind: 'settled', reason: 'superseded by a newer claim' },
  client_unsupported: { kind: 'abandon', reason: 'credential predates native device typing' },
  validation: { kind: 'abandon', reason: 'server refused the request shape' },
  device_revoked: { kind: 'abandon', reason: 'this device was signed out' },
  capture_proof_withdrawn: { kind: 'abandon', reason: 'capture was withdrawn for this attempt' },
}
const TEMPORARY_STATUSES = [401, 403, 404, 429]

export function classifyReceiptFailure(refusal: ServerRefusal): ReceiptDisposition {
  if (refusal.kind === 'transport') return { kind: 'pending', register: false }
  const { code, status } = refusal
  const known = code === null ? undefined : BY_CODE[code]
  if (known) return known
  if (TEMPORARY_STATUSES.includes(status) || status >= 500) return { kind: 'pending', register: false }
  return { kind: 'abandon', reason: code ?? `http_${status}` }
}
