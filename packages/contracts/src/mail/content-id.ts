export const CID_SCHEME = /^cid:/i

/** Percent-decodes a text; a malformed escape leaves it as written. */
export function decodeLeniently(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** The Content-ID of an attachment in the form in which ids are compared: no angle brackets, lower case. */
export const normalizeStoredContentId = (contentId: string) =>
  contentId.trim().replace(/^</, '').replace(/>$/, '').trim().toLowerCase()

/** The content id that an image source such as `cid:%3CLogo%3E` names, or null. */
export const normalizeCidReference = (src: string): string | null =>
  normalizeStoredContentId(decodeLeniently(src.trim().replace(CID_SCHEME, ''))) || null
