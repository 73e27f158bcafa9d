/*
 * Separates what a mail says from the history it quotes: for HTML as a range to hide, for text as
 * the visible part before it.
 */
import type { MailContentSplit } from '@zenqo/contracts/mail/content-split.ts'
import { mailPreview } from '@zenqo/contracts/mail/preview.ts'
import { createHash } from 'node:crypto'

const HTML_HISTORY = /<div class="gmail_quote">|<blockquote type="cite"/
const TEXT_HISTORY = /\n+(?:> )?On [^\n]{1,200} wrote:\n/
const MAX_PREVIEW_LENGTH = 240

/** Finds the quoted history of the sample's mails and of those that the application writes. */
export function splitContent(html: string | null, text: string | null): MailContentSplit {
  // A missing form and a form without history both give -1.
  const htmlStart = html?.search(HTML_HISTORY) ?? -1
  const textStart = text?.search(TEXT_HISTORY) ?? -1
  // In "Hi", two line breaks and "On Monday she wrote:", the match starts at 2, so "Hi" stays
  // visible.
  const visible = (textStart < 0 ? text : text?.slice(0, textStart)) ?? ''
  return {
    version: 1,
    extractor: 'stand-in',
    sourceHash: createHash('sha256').update(`${html}\0${text}`).digest('hex'),
    preview: mailPreview(visible).slice(0, MAX_PREVIEW_LENGTH),
    degraded: false,
    html:
      html === null
        ? null
        : { length: html.length, hidden: htmlStart < 0 ? [] : [{ start: htmlStart, end: html.length }] },
    text: text === null ? null : { length: text.length, visible, hasQuoted: textStart >= 0 },
  }
}
