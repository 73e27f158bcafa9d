import { z } from 'zod'

const Length = z.int().nonnegative()
const Range = z.object({ start: z.int(), end: z.int() })
type Range = z.infer<typeof Range>

/** Ranges are non-empty, sorted, within the body, and may touch but not overlap. */
const validRanges = (ranges: readonly Range[], length: number) =>
  ranges.every(({ start, end }, index) => start >= (ranges[index - 1]?.end ?? 0) && end > start && end <= length)

/** Where the server found quoted history in a mail body. Lengths and offsets count UTF-16 code units. */
export const MailContentSplit = z.object({
  version: z.literal(1),
  extractor: z.string(),
  sourceHash: z.string(),
  preview: z.string(),
  degraded: z.boolean(),
  html: z
    .object({ length: Length, hidden: z.array(Range) })
    .refine(({ hidden, length }) => validRanges(hidden, length))
    .nullable(),
  text: z.object({ length: Length, visible: z.string(), hasQuoted: z.boolean() }).nullable(),
})
export type MailContentSplit = z.infer<typeof MailContentSplit>

/** Returns the value itself when it is a valid split, else null. */
export const mailContentSplit = (value: unknown): MailContentSplit | null =>
  MailContentSplit.safeParse(value).success ? (value as MailContentSplit) : null

/** Cuts the quoted history out of an HTML body. A split made for another body is ignored. */
export function withoutMailHistory(html: string, split: MailContentSplit | null): string {
  const part = split?.html
  if (part?.length !== html.length || !validRanges(part.hidden, html.length)) return html
  let visible = ''
  let from = 0
  for (const { start, end } of part.hidden) {
    visible += html.slice(from, start)
    from = end
  }
  return visible + html.slice(from)
}
