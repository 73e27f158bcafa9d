import { parseJson } from '@zenqo/contracts/json.ts'
import { LINKEDIN_HOSTS } from '@zenqo/contracts/linkedin/addresses.ts'
import type { LinkedInReadReceipt } from '@zenqo/contracts/linkedin/identity-reads.ts'
import { parseUrl } from '@zenqo/contracts/parse-url.ts'
import type { LinkedInHttpResponse } from '../http-port.ts'
import { asText, member } from '../parsing/json-values.ts'
import { sha256Hex } from '../sha256.ts'

const MAX_FINGERPRINTED_LENGTH = 8_388_608
const MAX_FINAL_URL_LENGTH = 2048
const CHALLENGE_SEARCH_LENGTH = 65_536
const CLOUDFLARE_MARKER =
  /cf-chl-|cf-challenge|cf-error-details|sorry, you have been blocked|challenge-platform|cloudflare[^<\n]{0,100}(?:challenge|blocked)/i

export const emptyReadReceipt = (): LinkedInReadReceipt => ({
  classification: 'unknown',
  httpStatus: null,
  finalUrl: null,
  redirectCount: null,
  contentType: 'unknown',
  providerCode: null,
  matchedUrn: false,
  returnedUrn: null,
  publicIdentifier: null,
  bodyFingerprint: null,
  challengeMarker: null,
})

/** Describes a response without its content. A success stays "unknown" until the caller has looked at the body. */
export function readResponseReceipt(response: LinkedInHttpResponse, body: string): LinkedInReadReceipt {
  const { status } = response
  const url = linkedInUrl(response.finalUrl)
  const challengeMarker = findChallengeMarker(status, url, body)
  const code = asText(member(parseJson(body), 'code'))
  return {
    ...emptyReadReceipt(),
    classification: challengeMarker ? 'challenge' : classifyStatus(response),
    httpStatus: Number.isInteger(status) && status >= 100 && status <= 999 ? status : null,
    finalUrl: url && (url.origin + url.pathname).slice(0, MAX_FINAL_URL_LENGTH),
    redirectCount: response.redirectCount ?? (response.redirected === false ? 0 : null),
    contentType: classifyContentType(response.contentType?.toLowerCase() ?? ''),
    providerCode: /^[A-Z0-9_.:-]{1,80}$/.test(code) ? code : null,
    bodyFingerprint: body.length <= MAX_FINGERPRINTED_LENGTH ? sha256Hex(body) : null,
    challengeMarker,
  }
}

function linkedInUrl(address: string | undefined): URL | null {
  const url = parseUrl(address)
  return url?.protocol === 'https:' && LINKEDIN_HOSTS.includes(url.host) && !url.username && !url.password ? url : null
}

function findChallengeMarker(status: number, url: URL | null, body: string): LinkedInReadReceipt['challengeMarker'] {
  if (status === 403 && CLOUDFLARE_MARKER.test(body.slice(0, CHALLENGE_SEARCH_LENGTH))) return 'cloudflare'
  return url && /^\/(checkpoint|challenge)(\/|$)/i.test(url.pathname) ? 'checkpoint' : null
}

function classifyStatus({ status, ok }: LinkedInHttpResponse): LinkedInReadReceipt['classification'] {
  if (status === 403) return 'restricted'
  if (status === 404) return 'not_found'
  if (status === 429 || status === 999) return 'rate_limited'
  return ok ? 'unknown' : 'transport'
}

function classifyContentType(contentType: string): LinkedInReadReceipt['contentType'] {
  if (contentType.includes('json')) return 'json'
  if (contentType.includes('html')) return 'html'
  return contentType ? 'other' : 'unknown'
}
