import type { MailboxMessage } from '@zenqo/local-db/display/mail.ts'

export const MAX_HEADER_HOPS = 50

/** The message ids of a References header, by the same rule as the mirror's SQL function. */
export function referenceIds(references: string | null): string[] {
  // Each "<" without its end would be looked for up to the end of the text.
  const closed = references?.slice(0, references.lastIndexOf('>') + 1)
  return closed?.match(/<[^>]+>/g) ?? references?.match(/\S+/g) ?? []
}

/** A Message-ID without its brackets and the space around them. */
export const headerKey = (header: string | null): string | null =>
  header?.trim().replace(/^<+/, '').replace(/>+$/, '').trim() || null

/** The Message-IDs that a mail answers, as written. */
export const answeredIds = ({ inReplyTo, references }: MailboxMessage): string[] => [
  ...(inReplyTo ? [inReplyTo] : []),
  ...referenceIds(references),
]

/** Widens `start` by the rows that answer one of its members or are answered by one. Headers compare exactly. */
export function walkHeaders(rows: readonly MailboxMessage[], start: readonly MailboxMessage[], maxHops: number) {
  const byMessageId = new Map(rows.map(row => [row.rfcMessageId, row]))
  const answers = new Map<string | null, MailboxMessage[]>()
  for (const row of rows) {
    for (const id of answeredIds(row)) if (!answers.get(id)?.push(row)) answers.set(id, [row])
  }
  const neighbours = (row: MailboxMessage) => [
    ...answeredIds(row).flatMap(id => byMessageId.get(id) ?? []),
    ...(answers.get(row.rfcMessageId) ?? []),
  ]

  const members = new Set(start)
  let frontier = start
  for (let hop = 0; hop < maxHops && frontier.length > 0; hop++) {
    frontier = [...new Set(frontier.flatMap(neighbours))].filter(row => !members.has(row))
    for (const row of frontier) members.add(row)
  }
  return [...members]
}
