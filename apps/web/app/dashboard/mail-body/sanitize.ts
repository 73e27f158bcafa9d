import createSanitizer, { type Config } from 'dompurify'
import { type ResolveCid, resolvedCidUrl } from './inline-images.ts'
import { callsExpression, mailStyles, withoutCommentMarkers } from './sanitizing/mail-styles.ts'
import { withinParseLimits } from './sanitizing/parse-limits.ts'

export interface SanitizeOptions {
  /** Return the root element with head and body instead of the body's content. Default: false. */
  wholeDocument?: boolean
  resolveCid?: ResolveCid | undefined
}

const words = (list: string) => list.trim().split(/\s+/)

const SETTINGS = {
  FORBID_TAGS: words(`
    script iframe object embed form input button select textarea option link meta base applet frame frameset
    noframes noscript svg foreignobject xml math annotation-xml template`),
  FORBID_ATTR: words('srcset formaction formmethod formenctype formtarget formnovalidate ping'),
  ADD_TAGS: words('font style'),
  ADD_ATTR: words(`
    style bgcolor cellpadding cellspacing valign align colspan rowspan width height role aria-label aria-hidden
    data-ogsc data-ogsb`),
  ALLOW_DATA_ATTR: false,
  ALLOW_UNKNOWN_PROTOCOLS: false,
  KEEP_CONTENT: true,
} satisfies Config

/**
 * Old mailers wrap style sheets in HTML comments, for which the sanitiser would drop the sheet. Scans forward
 * only: a single regular expression is quadratic on a mail of unclosed `<style>` tags.
 */
function unwrapStyleSheets(html: string): string {
  const opening = /<style\b/gi
  const closing = /<\/style/gi
  let result = ''
  let copied = 0
  while (opening.test(html)) {
    const start = html.indexOf('>', opening.lastIndex) + 1
    closing.lastIndex = start
    const end = start > 0 ? closing.exec(html)?.index : undefined
    if (end === undefined) break
    result += html.slice(copied, start) + withoutCommentMarkers(html.slice(start, end))
    copied = opening.lastIndex = end
  }
  return result + html.slice(copied)
}

/** A link without a target would navigate the reading frame itself. */
export function openInNewWindow(link: Element): void {
  link.setAttribute('target', '_blank')
  link.setAttribute('rel', 'noopener noreferrer')
}

function rewriteImageSource(image: Element, resolveCid: ResolveCid | undefined): void {
  const src = image.getAttribute('src')?.trim() ?? ''
  const url = /^http:\/\//i.test(src)
    ? `https://${src.slice('http://'.length)}`
    : resolveCid && resolvedCidUrl(src, resolveCid)
  if (url) image.setAttribute('src', url)
}

/** Removes everything active from mail HTML. All of it passes through here before a frame or the editor gets it. */
export function sanitizeEmailHtml(
  rawHtml: string | null | undefined,
  { wholeDocument = false, resolveCid }: SanitizeOptions = {},
): { html: string } {
  if (!rawHtml) return { html: '' }
  // One instance a call, so that hooks never accumulate.
  const sanitizer = createSanitizer(window)
  sanitizer.addHook('uponSanitizeElement', (node, { tagName }) => {
    if (tagName === 'style') node.textContent = mailStyles(node.textContent ?? '').css
  })
  sanitizer.addHook('afterSanitizeAttributes', element => {
    if (element.nodeType !== Node.ELEMENT_NODE) return
    if (element.localName === 'a' || element.localName === 'area') openInNewWindow(element)
    if (element.localName === 'img') rewriteImageSource(element, resolveCid)
    if (callsExpression(element.getAttribute('style') ?? '')) element.removeAttribute('style')
  })
  const source = withinParseLimits(unwrapStyleSheets(rawHtml))
  return { html: sanitizer.sanitize(source, { ...SETTINGS, WHOLE_DOCUMENT: wholeDocument }) }
}
