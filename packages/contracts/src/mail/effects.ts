import { z } from 'zod'

export const INVITE_RESPONSES = ['yes', 'maybe', 'no'] as const
export type InviteResponse = (typeof INVITE_RESPONSES)[number]

/** Only the server puts it there, as the very first characters of a body's HTML. */
export const INVITE_MARKER = /^<!--zenqo:invite:([a-z]+)-->/

/** How a sender can be unsubscribed from. The `url` is the sender's own, and unchecked. */
export const UnsubscribeTarget = z.object({
  /** "oneClick", "browser", "mailto", "done" or "none". */
  kind: z.string(),
  url: z.string().nullish(),
  /** The account to write from. */
  connectionId: z.string().nullish(),
})
export type UnsubscribeTarget = z.infer<typeof UnsubscribeTarget>

export const ATTACHMENTS_PATH = '/api/emails/attachments'
