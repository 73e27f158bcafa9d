import { LINKEDIN_DOMAIN } from '../deployment.ts'
import { parseUrl } from '../parse-url.ts'

const ORIGIN = `https://www.${LINKEDIN_DOMAIN}`
const HOSTS = [LINKEDIN_DOMAIN, `www.${LINKEDIN_DOMAIN}`]
const PROFILE_PATH = /^(\/in\/[^/]+)\/?$/

/** The one form of a profile's address; null for whatever is no profile. */
export function validatedLinkedInUrl(text: string | null | undefined): string | null {
  const url = parseUrl(text)
  if (!url || !['https:', 'http:'].includes(url.protocol) || !HOSTS.includes(url.host)) return null
  if (url.username || url.password) return null
  const path = PROFILE_PATH.exec(url.pathname)?.[1]
  return path ? ORIGIN + path : null
}

export function resolveContactLinkedinUrl(url: string | null | undefined, publicId: string | null | undefined) {
  return url || (publicId ? `${ORIGIN}/in/${encodeURIComponent(publicId)}` : null)
}

export function resolveCompanyLinkedinUrl(
  url: string | null | undefined,
  universalName: string | null | undefined,
  linkedinId: number | null | undefined,
): string | null {
  if (url) return url
  const name = universalName || linkedinId?.toString()
  return name ? `${ORIGIN}/company/${encodeURIComponent(name)}` : null
}
