import { bodyFrom } from '../../mail-body/html-text.ts'
import { EMPTY_QUOTE, type Quote, QUOTE_MARKER, splitDraftBody, trimQuotedHtml } from '../../mail-body/quotes.ts'
import { sanitizeEmailHtml } from '../../mail-body/sanitize.ts'

export interface Body {
  html: string
  text: string
}

export interface StoredBody {
  /** Sanitised, because the editor is part of the page itself. */
  proseHtml: string
  /** Null when nothing was split off. */
  proseText: string | null
  quote: Quote
  /** Another program's draft, which is saved and sent byte for byte until its text is edited. */
  untouched: Body | null
}

export function bodyWithQuote(words: Body, quote: Quote): Body {
  if (!quote.html) return words
  return { html: words.html + quote.html, text: words.text ? `${words.text}\n\n${quote.text}` : quote.text }
}

function splitAtBoundary(html: string, storedText: string | undefined): StoredBody | null {
  const { visibleHtml, hiddenHtml } = trimQuotedHtml(html)
  if (!hiddenHtml) return null
  const { proseText } = splitDraftBody(visibleHtml)
  const marked = `<blockquote ${QUOTE_MARKER}="">${hiddenHtml}</blockquote>`
  const quote = { html: hiddenHtml, text: splitDraftBody(marked).quote.text }
  const text = storedText ?? bodyWithQuote({ html: visibleHtml, text: proseText }, quote).text
  return { proseHtml: visibleHtml, proseText, quote, untouched: { html, text } }
}

function splitAtMarker(html: string): StoredBody | null {
  const body = bodyFrom(html.trim())
  const block = body.querySelector(`:scope > blockquote[${QUOTE_MARKER}]`)
  if (!block) return null
  block.remove()
  return { ...splitDraftBody(html), proseHtml: body.innerHTML, untouched: null }
}

/** Separates a stored body into what goes into the editor and the quoted history under it. */
export function splitStoredBody(html: string, storedText?: string): StoredBody {
  const whole = { proseHtml: html, proseText: null, quote: EMPTY_QUOTE, untouched: null }
  if (!html) return whole
  const split = (html.includes(QUOTE_MARKER) ? splitAtMarker(html) : splitAtBoundary(html, storedText)) ?? whole
  return { ...split, proseHtml: sanitizeEmailHtml(split.proseHtml).html }
}
