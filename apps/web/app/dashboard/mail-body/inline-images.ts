import { CID_SCHEME, normalizeCidReference } from '@zenqo/contracts/mail/content-id.ts'
import { bodyFrom } from './html-text.ts'

/** Returns the address of the inline image with this normalised content id, or null. */
export type ResolveCid = (contentId: string) => string | null

// oxlint-disable-next-line no-control-regex
const UNSAFE_CHARACTER = /[\u0000-\u001f"'<>\\\s]/
const ACCEPTED_START = /^(?:\/(?!\/)|https:\/\/|zenqo-mail-attachment:\/\/)/i

export const isAcceptableResolvedUrl = (url: string) =>
  !UNSAFE_CHARACTER.test(url) && (ACCEPTED_START.test(url) || url.startsWith('blob:'))

/** Takes the `cid:` sources off a mail's images. Until one is resolved, it would be a blocked request and a broken image. */
export function holdInlineImages(body: HTMLElement): void {
  for (const image of body.querySelectorAll('img')) {
    const source = image.getAttribute('src') ?? ''
    if (!CID_SCHEME.test(source.trim())) continue
    image.dataset['zenqoCid'] = source
    image.removeAttribute('src')
  }
}

/** For a mail that quotes another one without its files, where those images would be broken. */
export function withoutInlineImages(html: string): string {
  const body = bodyFrom(html)
  for (const image of body.querySelectorAll('img')) if (CID_SCHEME.test(image.src.trim())) image.remove()
  return body.innerHTML
}

/** The source that the mail gave an image, also while that is held back or replaced. */
export const originalSource = (image: HTMLImageElement) => image.dataset['zenqoCid'] ?? image.getAttribute('src') ?? ''

export function patchInlineImages(doc: Document, resolveCid: ResolveCid): void {
  for (const image of doc.images) {
    const url = resolvedCidUrl(originalSource(image), resolveCid)
    if (url && url !== image.getAttribute('src')) image.src = url
  }
}

/** The address to show for a `cid:` image source; null for any other source and for an unusable answer. */
export function resolvedCidUrl(src: string, resolve: ResolveCid): string | null {
  const contentId = CID_SCHEME.test(src.trim()) ? normalizeCidReference(src) : null
  const url = contentId && resolve(contentId)
  return url && isAcceptableResolvedUrl(url) ? url : null
}
