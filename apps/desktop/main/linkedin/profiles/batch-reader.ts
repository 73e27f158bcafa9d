import { parseJson } from '@zenqo/contracts/json.ts'
import { profileUrn } from '@zenqo/contracts/linkedin/identity-reads.ts'
import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import { asNumber, asRecord, asText, isRecord, member } from '../parsing/json-values.ts'
import { indexProfileAnswer, parseProfileResponseByUrn } from '../parsing/profile.ts'
import type { VoyagerProfile } from '../parsing/records.ts'
import { ReadsPausedError, voyagerStatusOf } from '../voyager-error.ts'
import { type ProfileReaderDeps, type ReceiptObserver, requestProfiles } from './profile-request.ts'

export const PROFILE_BATCH_SIZE = 25
export const PROFILE_BATCH_MAX_BYTES = 8_388_608

export type ProfileBatchResult =
  | { urn: string; status: 'available'; profile: VoyagerProfile }
  | { urn: string; status: 'unavailable' | 'retryable'; providerStatus: number | null }

export interface ProfileBatchError {
  /** "paused" means that LinkedIn was not asked. */
  kind: 'invalid_request' | 'provider' | 'oversized' | 'malformed' | 'transport' | 'paused'
  status: number | null
}

export const isCanonicalProfileUrn = (urn: unknown): urn is string => profileUrn.safeParse(urn).success

/** Reads up to 25 profiles in one request. The reader never rejects. */
export function createLinkedInProfileBatchReader(deps: ProfileReaderDeps, observe?: ReceiptObserver) {
  return async (urns: readonly string[]): Promise<Result<ProfileBatchResult[], ProfileBatchError>> => {
    const isValidSize = urns.length > 0 && urns.length <= PROFILE_BATCH_SIZE && new Set(urns).size === urns.length
    if (!isValidSize || !urns.every(isCanonicalProfileUrn)) return err({ kind: 'invalid_request', status: null })

    const ids = urns.map(encodeURIComponent).join(',')
    const query = `decorationId=${encodeURIComponent(deps.pins.profileDecorationId)}&ids=List(${ids})`
    try {
      const { response, body } = await requestProfiles(deps, query, observe)
      if (!response.ok) return err({ kind: 'provider', status: response.status })
      if (Buffer.byteLength(body) > PROFILE_BATCH_MAX_BYTES) return err({ kind: 'oversized', status: 413 })
      const payload = parseJson(body)
      if (!isRecord(member(payload, 'data', 'results'))) return err({ kind: 'malformed', status: 502 })
      return ok(parseProfileBatchResponse(payload, urns))
    } catch (error) {
      if (error instanceof ReadsPausedError) return err({ kind: 'paused', status: null })
      const status = voyagerStatusOf(error)
      return err({ kind: status === null ? 'transport' : 'provider', status })
    }
  }
}

export function parseProfileBatchResponse(payload: unknown, urns: readonly string[]): ProfileBatchResult[] {
  const results = Object.values(asRecord(member(payload, 'data', 'results')))
  const errors = asRecord(member(payload, 'data', 'errors'))
  const answer = indexProfileAnswer(payload)
  const profileUrns = answer.included
    .filter(entity => asText(entity['$type']).endsWith('.profile.Profile'))
    .map(entity => entity['entityUrn'])

  return urns.map(urn => {
    const holdsOnce = (values: unknown[]) => values.filter(value => value === urn).length === 1
    if (holdsOnce(results) && holdsOnce(profileUrns)) {
      const profile = parseProfileResponseByUrn(answer, urn)
      return profile ? { urn, status: 'available', profile } : { urn, status: 'retryable', providerStatus: null }
    }
    const reported = [urn, `*${urn}`].filter(key => key in errors)
    const providerStatus = reported.length === 1 ? asNumber(member(errors, reported[0]!, 'status')) : null
    const isGone = providerStatus === 403 || providerStatus === 404
    return { urn, status: isGone ? 'unavailable' : 'retryable', providerStatus }
  })
}
