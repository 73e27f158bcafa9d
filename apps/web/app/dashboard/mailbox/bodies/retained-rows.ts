import { utf8ByteLength } from '@zenqo/contracts/utf8-length.ts'
import { BODY_PREVIEW_BYTES, type ContentRow, VIEWPORT_BODY_BYTES } from '../message-content.ts'
import { messageBodyIdentityKey } from './content-queries.ts'

const versionOf = (row: ContentRow) => `${messageBodyIdentityKey(row)}${row.pending_intent}${row.body_included}`

/** Keeps the objects of rows that haven't changed, so that views and caches can compare by identity. */
export function reuseUnchanged(rows: readonly ContentRow[], previous: readonly ContentRow[]): ContentRow[] {
  const known = new Map(previous.map(row => [versionOf(row), row]))
  return rows.map(row => known.get(versionOf(row)) ?? row)
}

/** What stays in memory while nothing is demanded: opened mails whole, the others within the preview budgets. */
export function withinPreviewBudget(rows: readonly ContentRow[], opened: readonly string[]): ContentRow[] {
  let remaining = VIEWPORT_BODY_BYTES
  return rows.map(row => {
    if (opened.includes(row.id)) return row
    const bytes = utf8ByteLength(row.body_html ?? '') + utf8ByteLength(row.body_text ?? '')
    if (bytes > Math.min(BODY_PREVIEW_BYTES, remaining)) {
      return { ...row, body_included: false, body_html: null, body_text: null, content_split: null }
    }
    remaining -= bytes
    return row
  })
}
