import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import type { LinkedInHttpPort } from '../http-port.ts'
import { parseConnectionsResponse } from '../parsing/connections.ts'
import { asRecord, type JsonRecord } from '../parsing/json-values.ts'
import type { ConnectionsPage, SelfRealtimeContext, VoyagerProfile } from '../parsing/records.ts'
import { parseOwnPublicId, parseSelfRealtimeContext } from '../parsing/self.ts'
import type { VoyagerPins } from '../pins/pins.ts'
import { createLinkedInProfileBatchReader, type ProfileBatchResult } from '../profiles/batch-reader.ts'
import { createDirectLinkedInProfileReader } from '../profiles/direct-reader.ts'
import type { ReceiptObserver } from '../profiles/profile-request.ts'
import type { LinkedInSessionPort } from '../session/session-port.ts'
import { ChallengeError, readError, ReadsPausedError, VoyagerError, voyagerStatusOf } from '../voyager-error.ts'
import { type ChallengeLatch, guardAgainstChallenge } from './challenge-guard.ts'
import { voyagerHeaders } from './headers.ts'
import { classifyIdentityFailure, type IdentityReadFailure } from './identity-failure.ts'
import {
  buildSendDmBody,
  readSendDmResponse,
  type SendDmInput,
  type SendDmResult,
  trackingIdRawBytes,
} from './send-dm.ts'

export const CONNECTIONS_PAGE_SIZE = 1000
export const CREDENTIALS_UNAVAILABLE_STATUS = 503

export interface ProbeOptions {
  /** Sends this one request although reads are paused, to learn whether the user has solved the challenge. */
  despiteChallenge?: boolean
}

/** Typed access to Voyager, the JSON API behind LinkedIn's site. It retries nothing; refusals are `VoyagerError`s. */
export interface VoyagerClient {
  fetchConnectionsPage(start: number): Promise<ConnectionsPage>
  fetchOwnPublicIdStrict(options?: ProbeOptions): Promise<Result<string, IdentityReadFailure>>
  fetchOwnPublicId(): Promise<string | null>
  fetchSelfRealtimeContextStrict(): Promise<Result<SelfRealtimeContext, IdentityReadFailure>>
  fetchSelfRealtimeContext(): Promise<SelfRealtimeContext | null>
  /** The raw record; null when LinkedIn refuses or lacks the company. */
  fetchCompanyProfile(companyId: number): Promise<JsonRecord | null>
  /** Null when LinkedIn has no such profile. */
  fetchProfile(publicId: string, observe?: ReceiptObserver): Promise<VoyagerProfile | null>
  fetchProfiles(urns: readonly string[], observe?: ReceiptObserver): Promise<ProfileBatchResult[]>
  sendDm(input: SendDmInput): Promise<SendDmResult>
  isLoggedIn(): Promise<boolean>
}

interface VoyagerClientDeps extends ChallengeLatch {
  session: Pick<LinkedInSessionPort, 'readCredentials'>
  http: LinkedInHttpPort
  /** For a probe that the user waits for, which no pause holds up. `http` by default. */
  foregroundHttp?: LinkedInHttpPort
  /** Makes each request wait its turn. The latch is checked after that wait, in which another may meet a challenge. */
  withLease?(port: LinkedInHttpPort): LinkedInHttpPort
  pins: VoyagerPins
  connectionsPageSize: number
  fetchTimeoutMs: number
  now(): number
}

export function createVoyagerClient(deps: VoyagerClientDeps): VoyagerClient {
  const { session, pins, connectionsPageSize, fetchTimeoutMs, withLease = port => port } = deps
  const guarded = withLease(guardAgainstChallenge(deps.http, deps))
  const despiteLatch = withLease(
    guardAgainstChallenge(deps.foregroundHttp ?? deps.http, { recordChallenge: deps.recordChallenge }),
  )

  async function requireCsrf(): Promise<string> {
    const credentials = await session.readCredentials()
    if (credentials.ok) return credentials.data.csrf
    if (credentials.error.kind === 'no-session') throw new VoyagerError('Not logged into LinkedIn', 401)
    throw new VoyagerError('LinkedIn credentials unavailable', CREDENTIALS_UNAVAILABLE_STATUS)
  }
  const readerDeps = async () => ({ csrf: await requireCsrf(), http: guarded, pins, fetchTimeoutMs })

  async function voyagerFetch(url: string, csrf: string, http = guarded): Promise<JsonRecord> {
    const headers = voyagerHeaders(pins, csrf)
    const response = await http.fetch({ url, method: 'GET', headers, timeoutMs: fetchTimeoutMs })
    if (!response.ok) throw readError(response.status)
    return asRecord(await response.json())
  }

  async function readSelf<Value>(
    parse: (payload: JsonRecord) => Value | null,
    { despiteChallenge = false }: ProbeOptions = {},
  ): Promise<Result<Value, IdentityReadFailure>> {
    const credentials = await session.readCredentials()
    if (!credentials.ok) {
      return err({ kind: credentials.error.kind === 'no-session' ? 'no-session' : 'credentials-unavailable' })
    }
    try {
      const value = parse(
        await voyagerFetch(pins.mePath, credentials.data.csrf, despiteChallenge ? despiteLatch : guarded),
      )
      return value === null ? err({ kind: 'unreadable' }) : ok(value)
    } catch (error) {
      return err(error instanceof SyntaxError ? { kind: 'unreadable' } : classifyIdentityFailure(error))
    }
  }
  const orNull = <Value>(read: Result<Value, unknown>) => (read.ok ? read.data : null)

  return {
    fetchOwnPublicIdStrict: options => readSelf(parseOwnPublicId, options),
    fetchOwnPublicId: () => readSelf(parseOwnPublicId).then(orNull),
    fetchSelfRealtimeContextStrict: () => readSelf(parseSelfRealtimeContext),
    fetchSelfRealtimeContext: () => readSelf(parseSelfRealtimeContext).then(orNull),
    isLoggedIn: async () => (await session.readCredentials()).ok,

    async fetchConnectionsPage(start) {
      const query = `decorationId=${pins.connectionsDecorationId}&count=${connectionsPageSize}&start=${start}`
      const url = `${pins.connectionsPath}?${query}&q=search&sortType=RECENTLY_ADDED`
      return parseConnectionsResponse(await voyagerFetch(url, await requireCsrf()), start, connectionsPageSize)
    },
    async fetchCompanyProfile(companyId) {
      try {
        return await voyagerFetch(pins.companyPathPrefix + companyId, await requireCsrf())
      } catch (error) {
        const status = voyagerStatusOf(error)
        const isAboutCompany = !(error instanceof ChallengeError || error instanceof ReadsPausedError)
        if (isAboutCompany && (status === 403 || status === 404)) return null
        throw error
      }
    },
    fetchProfile: async (publicId, observe) => createDirectLinkedInProfileReader(await readerDeps(), observe)(publicId),
    async fetchProfiles(urns, observe) {
      const read = await createLinkedInProfileBatchReader(await readerDeps(), observe)(urns)
      if (read.ok) return read.data
      if (read.error.kind === 'paused') throw new ReadsPausedError('throttling')
      throw new VoyagerError(`Profile batch read: ${read.error.kind}`, read.error.status ?? 503)
    },
    async sendDm(input) {
      const response = await guarded.fetch({
        url: pins.sendDmUrl,
        method: 'POST',
        headers: { ...voyagerHeaders(pins, await requireCsrf()), 'content-type': 'application/json; charset=UTF-8' },
        body: JSON.stringify(buildSendDmBody({ ...input, trackingId: trackingIdRawBytes() })),
        timeoutMs: fetchTimeoutMs,
      })
      return readSendDmResponse(response, deps.now())
    },
  }
}
