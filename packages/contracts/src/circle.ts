import { z } from 'zod'
import { boundedText, timestampWithOffset, trimmedText, uuid } from './fields.ts'

// The trusted circle: the people whom the user lets reach them, with requests, suggestions and blocks.

export const CIRCLE_HOW = ['linkedin', 'number', 'username'] as const
export const CIRCLE_TRUSTED_STATES = ['accepted', 'requested'] as const
export const CIRCLE_LOOKUP_MISSES = ['username', 'number', 'invalid'] as const
export const CIRCLE_FAILURES = ['unauthenticated', 'invalid', 'not_found', 'limited', 'unavailable'] as const
export const CIRCLE_TOKEN_MAX = 512
export const CIRCLE_LOOKUP_QUERY_MAX = 64

const linkRoute = (action: string) => (linkId: string) => `/api/circle/links/${encodeURIComponent(linkId)}/${action}`

export const CIRCLE_ROUTES = {
  people: '/api/circle/people',
  lookup: '/api/circle/lookup',
  requests: '/api/circle/requests',
  accept: linkRoute('accept'),
  decline: linkRoute('decline'),
  cancel: linkRoute('cancel'),
  remove: linkRoute('remove'),
  block: linkRoute('block'),
  unblock: (blockId: string) => `/api/circle/blocks/${encodeURIComponent(blockId)}`,
  settings: '/api/circle/settings',
}

const text = z.string().nullable()
/** Opaque: the server issues it, and the page only passes it back. */
const circleToken = boundedText(1, CIRCLE_TOKEN_MAX)

export type CircleRequestRow = z.infer<typeof circleRequestRowSchema>
export const circleRequestRowSchema = z.object({ linkId: uuid, name: z.string(), how: z.enum(CIRCLE_HOW) })

export type CircleTrustedRow = z.infer<typeof circleTrustedRowSchema>
export const circleTrustedRowSchema = z.object({
  linkId: uuid,
  name: text,
  number: text,
  /** "requested" until the other side accepts. */
  state: z.enum(CIRCLE_TRUSTED_STATES),
  since: timestampWithOffset,
})

export type CircleSuggestion = z.infer<typeof circleSuggestionSchema>
export const circleSuggestionSchema = z.object({ suggestionId: circleToken, name: z.string() })

export type CircleBlockedRow = z.infer<typeof circleBlockedRowSchema>
export const circleBlockedRowSchema = z.object({ blockId: uuid, name: text, number: text })

export type CirclePeople = z.infer<typeof circlePeopleSchema>
export const circlePeopleSchema = z.object({
  requests: z.array(circleRequestRowSchema),
  trusted: z.array(circleTrustedRowSchema),
  suggestions: z.array(circleSuggestionSchema),
  blocked: z.array(circleBlockedRowSchema),
  /** Whether the server may suggest the user to people they know. */
  suggestMe: z.boolean(),
  /** The user's own username. */
  handle: text,
})

/** A username, or a phone number with its country code. */
export const circleLookupRequestSchema = z.strictObject({
  query: trimmedText(1, CIRCLE_LOOKUP_QUERY_MAX),
})

const hit = { found: z.literal(true), target: circleToken }
export const circleLookupMissSchema = z.strictObject({ found: z.literal(false), reason: z.enum(CIRCLE_LOOKUP_MISSES) })
export const circleLookupUsernameSchema = z.strictObject({ ...hit, by: z.literal('username'), name: z.string() })
export const circleLookupNumberSchema = z.strictObject({ ...hit, by: z.literal('number') })

export type CircleLookup = z.infer<typeof circleLookupSchema>
export const circleLookupSchema = z.union([
  circleLookupMissSchema,
  circleLookupUsernameSchema,
  circleLookupNumberSchema,
])

export type CircleTrustRequest = z.infer<typeof circleTrustRequestSchema>
export const circleTrustRequestSchema = z
  .strictObject({ target: circleToken.nullish(), suggestionId: circleToken.nullish() })
  .refine(({ target, suggestionId }) => Boolean(target) !== Boolean(suggestionId), 'Send a target or a suggestionId.')

export const circleSettingsSchema = z.strictObject({ suggestMe: z.boolean() })

export const circleErrorSchema = z.object({ code: z.enum(CIRCLE_FAILURES), message: z.string() })
/** The body of every refused call. Screens show its message. */
export const circleProblemSchema = z.object({ error: circleErrorSchema })
