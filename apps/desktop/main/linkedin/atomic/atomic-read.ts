import {
  type CandidateEvidenceRead,
  linkedinAtomicReadEnvelopeSchema,
} from '@zenqo/contracts/linkedin/atomic-read/requests.ts'
import {
  type AtomicReadErrorCode,
  type CandidateEvidenceResult,
  linkedinCandidateEvidenceResultSchema,
} from '@zenqo/contracts/linkedin/atomic-read/results.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { FETCH_TIMEOUT_MS, type LinkedInHttpPort } from '../http-port.ts'
import { DEFAULT_VOYAGER_PINS } from '../pins/pins.ts'
import { createDirectLinkedInProfileReader } from '../profiles/direct-reader.ts'
import type { SduiReadDeps } from '../sdui/guarded-read.ts'
import { buildSduiSessionHeaders } from '../sdui/headers.ts'
import { resolveGeoUrn } from '../sdui/location/lookup.ts'
import { countLinkedInAtomicProviderReads, createImmediateAtomicReadGate } from './gate.ts'
import { executeHydrateProfileRead, type HydrateProfileDeps } from './hydrate-profile.ts'
import { type AtomicReadOutcome, counted, failed, failedSduiRead, succeeded } from './outcome.ts'
import { findRelationshipCandidates } from './relationship-candidates.ts'
import { searchPeople } from './search-people.ts'

export interface AtomicReadDeps extends SduiReadDeps, HydrateProfileDeps {
  csrf: string
}

/** After one of these, a further request would put the account at risk or fail the same way. */
const CANDIDATE_EVIDENCE_STOP_CODES: readonly AtomicReadErrorCode[] = [
  'rate_limited',
  'checkpoint_required',
  'no_session',
  'session_binding_mismatch',
  'session_restarted',
]

/** Runs an envelope with the built-in pins, under a gate that allows exactly the requests that it needs. */
export async function runAtomicRead(
  payload: unknown,
  { http, csrf, time }: { http: LinkedInHttpPort; csrf: string; time: Pick<Time, 'now'> },
): Promise<AtomicReadOutcome> {
  const reads = countLinkedInAtomicProviderReads(payload)
  if (reads === null) return failed('bad_payload')
  const session = { pins: DEFAULT_VOYAGER_PINS, http, csrf }
  const fetchProfile = createDirectLinkedInProfileReader({ ...session, fetchTimeoutMs: FETCH_TIMEOUT_MS })
  const budget = createImmediateAtomicReadGate(reads)
  return executeLinkedInAtomicRead(payload, { ...session, budget, fetchProfile, counter: 0, time })
}

export async function executeLinkedInAtomicRead(payload: unknown, deps: AtomicReadDeps): Promise<AtomicReadOutcome> {
  const envelope = linkedinAtomicReadEnvelopeSchema.safeParse(payload).data
  if (!envelope) return failed('bad_payload')
  switch (envelope.operation) {
    case 'resolve_location':
      return resolveLocation(envelope.input.query, deps)
    case 'search_people':
      return searchPeople(envelope.input, deps)
    case 'find_relationship_candidates':
      return findRelationshipCandidates(envelope.input, deps)
    case 'get_profile':
      return getProfile(envelope.input, deps)
    case 'collect_candidate_evidence':
      return collectCandidateEvidence(envelope.input.reads, deps)
  }
}

async function resolveLocation(query: string, deps: AtomicReadDeps): Promise<AtomicReadOutcome> {
  const sessionHeaders = buildSduiSessionHeaders({ csrf: deps.csrf, now: deps.time.now() })
  const read = await resolveGeoUrn(query, { ...deps, sessionHeaders })
  if (!read.ok) return failedSduiRead(read.error)
  return succeeded('Resolved one LinkedIn location query.', { operation: 'resolve_location', data: read.data })
}

async function getProfile(input: { publicId: string }, deps: AtomicReadDeps): Promise<AtomicReadOutcome> {
  const read = await executeHydrateProfileRead(input, deps)
  return read.ok ? succeeded('Read one LinkedIn profile.', { operation: 'get_profile', data: read.resultJson }) : read
}

/** Succeeds even when every item failed: each item carries its own status. */
async function collectCandidateEvidence(reads: readonly CandidateEvidenceRead[], deps: AtomicReadDeps) {
  const data: CandidateEvidenceResult[] = []
  for (const read of reads) {
    const isStopped = data.some(
      item => item.status === 'failed' && CANDIDATE_EVIDENCE_STOP_CODES.includes(item.errorCode),
    )
    data.push(isStopped ? failedItem(read, 'cancelled') : await executeLinkedInCandidateEvidenceRead(read, deps))
  }
  const summary = `Read ${counted(reads.length, 'agent-selected LinkedIn evidence item')}.`
  return succeeded(summary, { operation: 'collect_candidate_evidence', data })
}

export async function executeLinkedInCandidateEvidenceRead(
  read: CandidateEvidenceRead,
  deps: AtomicReadDeps,
): Promise<CandidateEvidenceResult> {
  const outcome = await (read.operation === 'get_profile'
    ? getProfile(read, deps)
    : findRelationshipCandidates(read, deps))
  if (!outcome.ok) return failedItem(read, outcome.errorCode)
  const item = linkedinCandidateEvidenceResultSchema.safeParse({
    ...read,
    status: 'done',
    data: outcome.resultJson.data,
  })
  return item.data ?? failedItem(read, 'output_invalid')
}

const failedItem = (read: CandidateEvidenceRead, errorCode: AtomicReadErrorCode): CandidateEvidenceResult => ({
  ...read,
  status: 'failed',
  errorCode,
})
