import { isProse, textNodes } from './text-nodes.ts'
import { withinParseLimits } from './sanitizing/parse-limits.ts'

/** Parses into an inert document. An element of the page's own document would fetch a stranger's images. */
export const documentFrom = (html: string): Document => new DOMParser().parseFromString(html, 'text/html')

/**
 * Parses unsanitised HTML as the content of an inert body. The getter comes from the prototype because
 * `<img name="body">` shadows `document.body`.
 */
export const bodyFrom = (html: string): HTMLElement =>
  Reflect.get(Document.prototype, 'body', documentFrom(`<!doctype html><body>${withinParseLimits(html)}`))

/** Between the columns of a line. A tab would be collapsed like any other space. */
export const CELL_GAP = '\u2003'

const UNREADABLE = 'style, script, template, head, title'
const PREVIEW_BLOCKS = 'div, p, tr, li, blockquote, h1, h2, h3'
export const BLOCK_TAGS = `${PREVIEW_BLOCKS}, h4, h5, h6, pre, table, section, article, header, footer, address, aside, figcaption, dt, dd`

/** As in `Hi<div>there</div>`, where a line begins without the end of another. */
function isBehindText({ previousSibling }: Element): boolean {
  const isLineEnd = previousSibling instanceof Element && previousSibling.matches(`br, ul, ol, ${BLOCK_TAGS}`)
  return !isLineEnd && Boolean(previousSibling?.textContent?.trim())
}

function textWithBreaks(body: HTMLElement, blocks: string): string {
  const copy = body.cloneNode(true) as HTMLElement
  for (const element of copy.querySelectorAll(UNREADABLE)) element.remove()
  // The last break of a block shows no line of its own.
  for (const lineBreak of copy.querySelectorAll('br')) if (!lineBreak.nextSibling) lineBreak.remove()
  for (const block of copy.querySelectorAll(`ul, ol, ${blocks}`)) if (isBehindText(block)) block.before('\n')
  for (const list of copy.querySelectorAll('ol, ul')) {
    for (const [index, item] of [...list.children].entries())
      item.prepend(list instanceof HTMLOListElement ? `${list.start + index}. ` : '- ')
  }
  for (const cell of copy.querySelectorAll('td, th')) if (cell.nextElementSibling) cell.append('\t')
  for (const element of copy.querySelectorAll(`br, ${blocks}`)) {
    // The last line of a point has its end already.
    if (!element.matches('li:has(> :is(p, ul, ol):last-child)')) element.append('\n')
  }
  return copy.textContent
}

/** The readable text of a body, with a line break after each block. */
export const textFrom = (body: HTMLElement) => textWithBreaks(body, PREVIEW_BLOCKS)

export function hasReadableContent(body: HTMLElement): boolean {
  if (body.querySelector('img, picture')) return true
  for (const node of textNodes(body)) if (isProse(node)) return true
  return false
}

/** The trimmed lines of an HTML fragment, empty ones included. */
export const htmlToLines = (html: string): string[] =>
  textWithBreaks(bodyFrom(html), BLOCK_TAGS)
    .replaceAll('\u00a0', ' ')
    .split('\n')
    .map(line => line.trim())

export const escapeHtml = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;')

/** Plain text as HTML: blank lines separate paragraphs, single line feeds become `br`. */
export const toHtmlParagraphs = (text: string) =>
  text
    .split(/\n{2,}/)
    .map(paragraph => `<p>${escapeHtml(paragraph).replaceAll('\n', '<br>')}</p>`)
    .join('')
