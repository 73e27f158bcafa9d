import { z } from 'zod'
import { boundedText } from '../fields.ts'

export type ConversationSummary = z.infer<typeof conversationSummarySchema>
const conversationSummarySchema = z.object({
  id: z.string().min(1),
  title: z.string().nullable(),
  updatedAt: z.string(),
  isArchived: z.boolean().optional().catch(undefined),
  /** The start of the latest message, in markdown. */
  preview: z.string().nullish().catch(null),
})

/** Response of `GET /api/chat/conversations?limit=`, the newest first. The history hides `excludedIds`. */
export const conversationListSchema = z.object({
  /** Malformed items are dropped one by one. */
  conversations: z
    .array(z.unknown())
    .catch([])
    .transform(items => items.flatMap(item => conversationSummarySchema.safeParse(item).data ?? [])),
  excludedIds: z.array(z.string()).catch([]),
})

/** Response of `GET /api/chat/qiro-thread`: the conversation that the user holds by text message. */
export type QiroThread = z.infer<typeof qiroThreadSchema>
export const qiroThreadSchema = z.object({
  conversationId: z.string().nullable().catch(null),
  linked: z.boolean().catch(false),
})

/** Response of `GET /api/chat/search?q=&surface=app`. */
export type ConversationSearch = z.infer<typeof conversationSearchSchema>
export const conversationSearchSchema = z.object({
  results: z.array(
    z.object({
      conversationId: z.string(),
      title: z.string().nullable(),
      /** "texting" marks the texting thread. */
      surface: z.string(),
      at: z.string(),
      snippet: z.string(),
    }),
  ),
  /** The oldest time that the search covers. */
  coverage: z.object({ chatsSince: z.string().nullable() }),
})

export const MAX_CONVERSATION_TITLE_LENGTH = 200

/** The body of `PATCH /api/chat/:id`. */
export const renameConversationSchema = z.object({
  title: z.string().trim().pipe(boundedText(1, MAX_CONVERSATION_TITLE_LENGTH)),
})

/** The body of `POST /api/chat/feedback`. */
export const messageVoteSchema = z.object({ messageId: z.string(), score: z.literal([1, -1]) })
