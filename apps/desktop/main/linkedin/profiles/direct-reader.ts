import { indexProfileAnswer, parseProfileResponse, parseProfileResponseByUrn } from '../parsing/profile.ts'
import type { VoyagerProfile } from '../parsing/records.ts'
import { PROFILE_URN_PREFIX } from '../parsing/urn-map.ts'
import { readError } from '../voyager-error.ts'
import { type ProfileReaderDeps, type ReceiptObserver, requestProfiles } from './profile-request.ts'

/**
 * Reads one profile by its vanity name or its member id. The reader returns null when LinkedIn has no such profile,
 * and throws a `VoyagerError` for any other refusal.
 */
export function createDirectLinkedInProfileReader(deps: ProfileReaderDeps, observe?: ReceiptObserver) {
  return async (identifier: string): Promise<VoyagerProfile | null> => {
    const query = new URLSearchParams({
      decorationId: deps.pins.profileDecorationId,
      memberIdentity: identifier,
      q: 'memberIdentity',
    })
    const { response, body } = await requestProfiles(deps, query.toString(), observe)
    if (response.status === 404) return null
    if (!response.ok) throw readError(response.status)
    const answer = indexProfileAnswer(JSON.parse(body))
    return (
      parseProfileResponse(answer, identifier) ?? parseProfileResponseByUrn(answer, PROFILE_URN_PREFIX + identifier)
    )
  }
}
