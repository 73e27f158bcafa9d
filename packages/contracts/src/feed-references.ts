import { z } from 'zod'

/** The most keys of a request, and the most ids of a response. */
export const FEED_REFERENCE_PAGE_SIZE = 60

const referenceValue = z
  .string()
  .min(1)
  .max(255)
  .refine(text => [...text].every(character => character >= ' '))

/** Names the feed rows of one occurrence, or of one contact's enrichment run. */
export const FeedReferenceKeySchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('occurrence'), value: referenceValue }),
  z.strictObject({ kind: z.literal('run'), contactId: z.guid(), value: referenceValue }),
])
export type FeedReferenceKey = z.infer<typeof FeedReferenceKeySchema>

export const FeedReferenceRequestSchema = z.strictObject({
  keys: z.array(FeedReferenceKeySchema).min(1).max(FEED_REFERENCE_PAGE_SIZE),
  after: z.guid().optional(),
})
export type FeedReferenceRequest = z.infer<typeof FeedReferenceRequestSchema>

export const FeedReferenceResponseSchema = z.strictObject({
  userId: z.guid(),
  workspaceId: z.guid(),
  /** Ascending. */
  ids: z.array(z.guid()).max(FEED_REFERENCE_PAGE_SIZE),
  /** The page's last id, when more may follow. */
  next: z.guid().nullable(),
})
