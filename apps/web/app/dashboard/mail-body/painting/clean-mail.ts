import { mailContentSplit, withoutMailHistory } from '@zenqo/contracts/mail/content-split.ts'
import { mailPreview } from '@zenqo/contracts/mail/preview.ts'
import { bodyFrom, hasReadableContent, textFrom } from '../html-text.ts'
import type { RawMail } from '../mail-look.ts'
import { sanitizeEmailHtml } from '../sanitize.ts'

/** A mail body with its quoted history told apart. */
export interface CleanMail {
  /** Empty when the HTML holds nothing readable: the mail is then a text mail. */
  readonly html: string
  readonly visibleHtml: string
  readonly fullText: string
  readonly visibleText: string
  readonly hasQuoted: boolean
  readonly preview: string
  /** The sanitised document, with or without the history. Each is sanitised at most once. */
  sanitized(showQuoted: boolean): string
}

export function cleanMail(raw: RawMail): CleanMail {
  const split = mailContentSplit(raw.contentSplit)

  const wholeBody = bodyFrom(raw.html ?? '')
  const html = raw.html && hasReadableContent(wholeBody) ? raw.html : ''
  const foldedHtml = withoutMailHistory(html, split)
  const foldedBody = foldedHtml === html ? null : bodyFrom(foldedHtml)
  const isFolded = foldedBody !== null && hasReadableContent(foldedBody)
  const visibleHtml = isFolded ? foldedHtml : html

  const fullText = raw.text ?? ''
  const textSplit = split?.text?.length === fullText.length ? split.text : null
  const visibleText = textSplit?.visible.trim() ? textSplit.visible : fullText

  const documents = new Map<string, string>()
  return {
    html,
    visibleHtml,
    fullText,
    visibleText,
    hasQuoted: html ? isFolded : textSplit?.hasQuoted === true && visibleText !== fullText,
    preview: split?.preview || mailPreview(html ? textFrom(isFolded ? foldedBody : wholeBody) : visibleText),
    sanitized(showQuoted) {
      const input = showQuoted ? html : visibleHtml
      const output = documents.get(input) ?? sanitizeEmailHtml(input, { wholeDocument: true }).html
      documents.set(input, output)
      return output
    },
  }
}
