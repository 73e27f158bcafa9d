import { CID_SCHEME, normalizeCidReference } from '@zenqo/contracts/mail/content-id.ts'

/** Returns the address of the inline image with this normalised content id, or null. */
export type ResolveCid = (contentId: string) => string | null

// oxlint-disable-next-line no-control-regex
const UNSAFE_CHARACTER = /[\u0000-\u001f"'<>\\\s]/
const ACCEPTED_START = /^(?:\/(?!\/)|https:\/\/|zenqo-mail-attachment:\/\/)/i

export const isAcceptableResolvedUrl = (url: string) =>
  !UNSAFE_CHARACTER.test(url) && (ACCEPTED_START.test(url) || url.startsWith('blob:'))

/** The address to show for a `cid:` image source; null for any other source and for an unusable answer. */
export function resolvedCidUrl(src: string, resolve: ResolveCid): string | null {
  const contentId = CID_SCHEME.test(src.trim()) ? normalizeCidReference(src) : null
  const url = contentId && resolve(contentId)
  return url && isAcceptableResolvedUrl(url) ? url : null
}
