import { mailContentSplit, withoutMailHistory } from '@zenqo/contracts/mail/content-split.ts'
import type { RawMail } from '../mail-look.ts'

// These scans run on unopened mail, so each must take linear time on any input.

const DESIGN_TAG = /<(?:style|table|img|picture|h1|h2|font|center|big|video|audio)\b/i
const DESIGN_ATTRIBUTE = /\b(?:bgcolor|background|width)\s*=/i
const STYLE_START = /style\s*=\s*["']?/gi
const DESIGN_PROPERTY = /background|width|height|font|margin|padding|float|position|display|zoom|transform/i

function hasTextOutsideTags(html: string): boolean {
  let from = 0
  for (;;) {
    const open = html.indexOf('<', from)
    const close = open < 0 ? -1 : html.indexOf('>', open)
    if (close < 0) return html.slice(from).trim() !== ''
    if (html.slice(from, open).trim()) return true
    from = close + 1
  }
}

function hasLayoutStyle(html: string): boolean {
  const valueEnd = /["'>]/g
  let scanned = -1
  for (const match of html.matchAll(STYLE_START)) {
    const start = match.index + match[0].length
    if (start <= scanned) continue
    valueEnd.lastIndex = start
    scanned = valueEnd.exec(html)?.index ?? html.length
    if (DESIGN_PROPERTY.test(html.slice(start, scanned))) return true
  }
  return false
}

/** Whether a mail's source shows no sign of design, so that it needn't be laid out to find its look. */
export function plainWithoutLayout(raw: RawMail): boolean {
  const whole = raw.html ?? ''
  const visible = withoutMailHistory(whole, mailContentSplit(raw.contentSplit))
  const html = hasTextOutsideTags(visible) ? visible : whole
  return !(DESIGN_TAG.test(html) || DESIGN_ATTRIBUTE.test(html) || hasLayoutStyle(html))
}
