import { freeObject, lowerCaseUuid } from '@zenqo/contracts/fields.ts'
import { parseJsonAs, record } from '@zenqo/contracts/json.ts'
import { z } from 'zod'

const FENCE = /^«zenqo-untrusted-[\da-f]{18}»$/
const MAX_FENCED_LENGTH = 65_536

const feedSource = z.object({
  kind: z.literal('feed_event'),
  id: lowerCaseUuid,
  revision: z.iso.datetime({ precision: 3 }),
})

/** Names the feed event that a search selected, in one line; null if it selected none. */
export function feedSourceSummary(output: unknown): string | null {
  const result = record(output)
  const source = feedSource.safeParse((result?.untrusted === true ? unfence(result) : result)?.selectedSource).data
  return source ? `feed_event event_id=${source.id} revision=${source.revision}` : null
}

/** The server wraps results that hold other people's text between two copies of a random fence. */
function unfence({ fence, data }: Record<string, unknown>): Record<string, unknown> | null {
  if (typeof fence !== 'string' || !FENCE.test(fence)) return null
  if (typeof data !== 'string' || data.length > MAX_FENCED_LENGTH) return null
  if (!data.startsWith(`${fence}\n`) || !data.endsWith(`\n${fence}`)) return null
  return parseJsonAs(freeObject, data.slice(fence.length, -fence.length))
}
