/*
 * Validates what opens a draft in a composer, first field by field and then across fields. The
 * draft may be any action part until a refinement narrows it to an outbound draft, and the
 * source's channel decides which other source fields are required. The cross-field checks then
 * compare draft, source and user.
 */
import { z } from 'zod'
import { timestamp, uuid } from '../fields.ts'
import { chatActionPartV1Schema } from './action-part.ts'

const text = z.string()

/** What a compose window needs to open one of the assistant's drafts. */
export type ComposerHandoff = z.infer<typeof chatComposerHandoffSchema>
/**
 * The abort on the draft's refinement keeps superRefine from running on another kind of part. A
 * navigation has no recipients, so reading recipients.to there would throw instead of reporting an
 * issue.
 */
export const chatComposerHandoffSchema = z
  .looseObject({
    version: z.literal(1),
    kind: z.literal('composer_handoff'),
    askId: uuid.exactOptional(),
    userId: uuid,
    workspaceId: uuid,
    draft: chatActionPartV1Schema.refine(part => part.kind === 'outbound_draft', {
      error: 'Expected an outbound draft',
      abort: true,
    }),
    source: z.discriminatedUnion('channel', [
      z.looseObject({
        channel: z.literal('email'),
        connectionId: uuid,
        threadId: text.nullable(),
        inReplyTo: text.nullable(),
        references: text.nullable(),
        bodyHtml: text.nullable(),
        attachments: z.array(
          z.looseObject({
            id: text,
            filename: text,
            mimeType: text,
            size: z.int().min(0),
            contentId: text.exactOptional(),
          }),
        ),
      }),
      z.looseObject({ channel: z.literal('linkedin_dm'), contactId: uuid, sessionOwnerId: uuid }),
    ]),
  })
  .superRefine(({ draft, source, userId }, context) => {
    // Adds an issue without stopping, so one hand-off can collect several messages.
    const refuse = (message: string) => context.addIssue({ code: 'custom', message })
    if (draft.channel !== source.channel) refuse('Composer channel must match the canonical draft')
    if (draft.status !== 'draft') refuse('Only an editable draft can open a composer')
    if (source.channel !== 'linkedin_dm') return
    // An empty "to" list gives undefined, which can't equal the contact's id, so it is refused
    // too. Any scheduledFor also fails.
    const isConsistent =
      source.sessionOwnerId === userId &&
      draft.recipients.to[0]?.id === source.contactId &&
      draft.scheduledFor === undefined
    if (!isConsistent) refuse('LinkedIn composer identity must match its owner and recipient')
  })

/** The body of `POST /api/chat/drafts/:id/composer`, which returns `{ handoff }`. */
export const composerRequestSchema = z.object({
  askId: uuid.optional(),
  expectedRevision: z.int().min(1),
  /** Null clears the time; absent leaves it. */
  scheduledFor: timestamp.nullish(),
})
