import { formatAttributionDate } from '@zenqo/ui/time/moments.ts'
import { bodyFrom, escapeHtml, hasReadableContent, htmlToLines, toHtmlParagraphs } from './html-text.ts'
import { inlineMarks } from './inline-marks.ts'
import { sanitizeEmailHtml } from './sanitize.ts'

/** The earlier message under a reply or a forward. */
export interface Quote {
  readonly html: string
  readonly text: string
}

export interface QuoteSource {
  fromName: string | null
  fromEmail: string | null
  sentAt: string | null
  receivedAt: string | null
  bodyHtml: string | null
  bodyText: string | null
}

export const EMPTY_QUOTE: Quote = { html: '', text: '' }
export const QUOTE_MARKER = 'data-zenqo-quote'

/** Where other mail programs begin their quoted history. */
const BOUNDARY_SELECTOR = [
  '.gmail_quote',
  '.gmail_quote_container',
  'blockquote[type="cite"]',
  '.moz-cite-prefix',
  '.OutlookMessageHeader',
  '#appendonsend',
  '#divRplyFwdMsg',
  '#OLK_SRC_BODY_SECTION',
  '#mail-editor-reference-message-container',
].join(', ')

/** The sanitiser strips data attributes, so the marker goes around content that is already sanitised. */
const quoteBlock = (html: string) => `<blockquote type="cite" ${QUOTE_MARKER}="">${html}</blockquote>`

/** A quoted style sheet would apply to the whole reply, and could hide or rewrite the user's own words. */
function sanitizeQuoted(html: string): string {
  // The sheets are mostly in the head.
  const clean = bodyFrom(sanitizeEmailHtml(html, { wholeDocument: true }).html)
  inlineMarks(clean)
  return clean.innerHTML
}

const prefixed = (lines: readonly string[]) =>
  lines
    .slice(0, lines.findLastIndex(Boolean) + 1)
    .map(line => (line ? `> ${line}` : '>'))
    .join('\n')

const proseTextOf = (html: string) => htmlToLines(sanitizeEmailHtml(html).html).join('\n').trim()

export const quotedText = (lead: string, bodyHtml: string) => prefixed([lead, ...htmlToLines(bodyHtml)])

export function leadInLine({ fromName, fromEmail, sentAt, receivedAt }: QuoteSource, timeZone: string): string {
  const at = sentAt ?? receivedAt
  const date = at ? formatAttributionDate(new Date(at), timeZone) : 'an earlier message'
  const name = fromName?.trim() || fromEmail || 'the sender'
  const address = fromName && fromEmail ? ` <${fromEmail}>` : ''
  return `On ${date}, ${name}${address} wrote:`
}

/** The quote of a reply; empty when the earlier message has no body. */
export function buildQuoteBlock(source: QuoteSource, timeZone: string): Quote {
  const { bodyHtml, bodyText } = source
  // As the reader shows it: an invitation can have an empty HTML part beside its text.
  const hasHtml = bodyHtml !== null && hasReadableContent(bodyFrom(bodyHtml))
  const html = hasHtml ? bodyHtml : bodyText?.trim() && toHtmlParagraphs(bodyText)
  if (!html) return EMPTY_QUOTE
  const lead = leadInLine(source, timeZone)
  const body = sanitizeQuoted(html)
  return { html: quoteBlock(`<p>${escapeHtml(lead)}</p>${body}`), text: quotedText(lead, body) }
}

/** Cuts HTML at the first quote boundary. A body that is nothing but quote stays whole. Neither part is sanitised. */
export function trimQuotedHtml(html: string): { visibleHtml: string; hiddenHtml: string } {
  const whole = { visibleHtml: html, hiddenHtml: '' }
  const body = bodyFrom(html)
  const boundary = body.querySelector(BOUNDARY_SELECTOR)
  if (!boundary) return whole
  const range = new Range()
  range.selectNodeContents(body)
  range.setStartBefore(boundary)
  const hidden = bodyFrom('')
  hidden.append(range.extractContents())
  return body.innerHTML.trim() ? { visibleHtml: body.innerHTML, hiddenHtml: hidden.innerHTML } : whole
}

/** The prose and the quote's content, both unsanitised; the quote is null where none can be split off. */
function separateQuote(html: string): { prose: string; quoted: string | null } {
  const body = bodyFrom(html)
  const block = body.querySelector(`:scope > blockquote[${QUOTE_MARKER}]`)
  if (block) {
    block.remove()
    return { prose: body.innerHTML, quoted: block.innerHTML }
  }
  if (body.querySelector(`[${QUOTE_MARKER}]`)) return { prose: html, quoted: null }
  const { visibleHtml, hiddenHtml } = trimQuotedHtml(html)
  return { prose: visibleHtml, quoted: hiddenHtml || null }
}

/** Splits a stored draft into the user's own words and the quote under them. */
export function splitDraftBody(storedHtml: string): { proseText: string; quote: Quote } {
  const { prose, quoted } = separateQuote(storedHtml.trim())
  const proseText = proseTextOf(prose)
  if (quoted === null) return { proseText, quote: EMPTY_QUOTE }
  const content = sanitizeQuoted(quoted)
  return { proseText, quote: { html: quoteBlock(content), text: prefixed(htmlToLines(content)) } }
}
