import type { AtomicReadEnvelope } from '@zenqo/contracts/linkedin/atomic-read/requests.ts'
import type { AtomicReadSuccessResult } from '@zenqo/contracts/linkedin/atomic-read/results.ts'
import { expect, test } from 'vitest'
import { succeeded } from './outcome.ts'
import { linkedInAtomicReadBoundTerminalReceipt } from './receipt.ts'

const PROFILE_READ: AtomicReadEnvelope = { operation: 'get_profile', input: { publicId: 'ada' } }
const item = (index: number, publicId: string) => ({ index, operation: 'get_profile' as const, publicId })
const EVIDENCE_READ: AtomicReadEnvelope = {
  operation: 'collect_candidate_evidence',
  input: { reads: [item(0, 'ada'), item(1, 'grace')] },
}

function profileWith(count: number, description: string): AtomicReadSuccessResult {
  const pastExperience = Array.from({ length: count }, () => ({ companyName: 'Acme', title: 'Chief', description }))
  const data = { headline: null, currentCompanyName: null, currentTitle: null, location: null, pastExperience }
  return { operation: 'get_profile', data }
}
const evidenceOf = (...publicIds: string[]): AtomicReadSuccessResult => ({
  operation: 'collect_candidate_evidence',
  data: publicIds.map((publicId, index) => ({ ...item(index, publicId), status: 'failed', errorCode: 'timeout' })),
})

test.each([
  ['a large profile', PROFILE_READ, profileWith(100, 'e'.repeat(5000)), null],
  ['the same length in two-byte characters', PROFILE_READ, profileWith(100, 'é'.repeat(5000)), 'output_invalid'],
  ['a description over its bound', PROFILE_READ, profileWith(1, 'e'.repeat(5001)), 'output_invalid'],
  ['the result of another operation', PROFILE_READ, evidenceOf('ada'), 'output_invalid'],
  ['the evidence that was asked for', EVIDENCE_READ, evidenceOf('ada', 'grace'), null],
  ['evidence in another order', EVIDENCE_READ, evidenceOf('grace', 'ada'), 'output_invalid'],
  ['evidence with an item missing', EVIDENCE_READ, evidenceOf('ada'), 'output_invalid'],
])('%s gives the error code $3', async (_, envelope, result, errorCode) => {
  const invocationBinding = 'a'.repeat(64)
  const receipt = await linkedInAtomicReadBoundTerminalReceipt(envelope, invocationBinding, succeeded('', result))
  expect(receipt).toMatchObject({ operation: envelope.operation, errorCode, requestIdentity: { invocationBinding } })
  expect('data' in receipt.resultJson).toBe(errorCode === null)
})
