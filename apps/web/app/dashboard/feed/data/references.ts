import {
  FEED_REFERENCE_PAGE_SIZE,
  type FeedReferenceKey,
  FeedReferenceKeySchema,
  type FeedReferenceRequest,
  FeedReferenceResponseSchema,
} from '@zenqo/contracts/feed-references.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { asRecord } from '@zenqo/local-db/feed/linkedin-change.ts'
import type { FeedEventRow } from '../feed-event-row.ts'

// The other rows of an occurrence or a run may lie outside the slices that the mirror holds. The server names them.

/** Distinct and sorted. A value that the server would refuse is left out, since it would fail the whole search. */
export function referenceKeys(rows: readonly Pick<FeedEventRow, 'contact_id' | 'event_data'>[]): FeedReferenceKey[] {
  const keys = rows.flatMap(({ contact_id: contactId, event_data }) => {
    const { occurrenceId, enrichmentRunId } = asRecord(event_data)
    return [
      { kind: 'occurrence', value: occurrenceId },
      { kind: 'run', contactId, value: enrichmentRunId },
    ].flatMap(key => FeedReferenceKeySchema.safeParse(key).data ?? [])
  })
  const distinct = new Map(keys.map(key => [JSON.stringify(key), key]))
  return [...distinct].sort(([a], [b]) => a.localeCompare(b)).map(([, key]) => key)
}

/** The sorted ids of all rows that the keys name. Throws errors whose messages are shown. */
export async function searchFeedReferences(
  keys: readonly FeedReferenceKey[],
  scope: AccountScope,
  post: (request: FeedReferenceRequest) => Promise<unknown>,
): Promise<string[]> {
  const found = new Set<string>()
  for (let first = 0; first < keys.length; first += FEED_REFERENCE_PAGE_SIZE) {
    const chunk = keys.slice(first, first + FEED_REFERENCE_PAGE_SIZE)
    let after: string | null = null
    do {
      const page = await readPage({ keys: chunk, ...(after && { after }) })
      for (const id of page.ids) found.add(id)
      after = page.next
    } while (after !== null)
  }
  return [...found].sort()

  async function readPage(request: FeedReferenceRequest) {
    const response = await post(request).catch((cause: unknown) => {
      throw new Error('Related Feed updates could not refresh', { cause })
    })
    const page = FeedReferenceResponseSchema.parse(response)
    if (page.userId !== scope.userId || page.workspaceId !== scope.workspaceId) {
      throw new Error('Feed references changed account')
    }
    // Rising ids also rule out a repeated continuation, and with it an endless loop.
    const isRising = page.ids.every((id, index) => id > (page.ids[index - 1] ?? request.after ?? ''))
    if (!isRising || (page.next !== null && page.next !== page.ids.at(-1))) {
      throw new Error('Invalid Feed reference continuation')
    }
    return page
  }
}
