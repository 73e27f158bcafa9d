import { z } from 'zod'
import { boundedText, emailAddress, units, uuid } from '../fields.ts'

export const InboxConversationActSchema = z.object({
  conversationId: uuid,
  action: z.enum([
    'archive',
    'unarchive',
    'trash',
    'untrash',
    'markRead',
    'markUnread',
    'star',
    'unstar',
    'spam',
    'notSpam',
  ]),
})

export const inboxPresetCategory = z.enum([
  'important',
  'needs_you',
  'calendar',
  'other',
  'waiting',
  'news',
  'team',
  'vip',
])

const LABEL = '[a-z0-9](?:[a-z0-9-]*[a-z0-9])?'
export const SENDER_DOMAIN = new RegExp(`^(?:${LABEL}\\.)+[a-z]{2,63}$`)
const senderDomain = z.string().trim().toLowerCase().check(units(0, 253)).regex(SENDER_DOMAIN)

/** One tab of the inbox. */
export const InboxSplitSaveSchema = z
  .object({
    id: uuid.optional(),
    slug: inboxPresetCategory,
    name: boundedText(1, 120),
    kind: z.literal('system'),
    category: inboxPresetCategory,
    definition: z.null(),
    enabled: z.boolean(),
    position: z.int().min(0).max(1000),
    senderDomains: z.array(senderDomain).max(100),
    senderEmails: z.array(emailAddress).max(100),
    /** Null for a tab that the server doesn't have yet. */
    expectedRevision: z.int().min(1).nullable(),
  })
  .superRefine((split, context) => {
    const { category, enabled, senderDomains, senderEmails } = split
    const refuse = (field: keyof typeof split, message: string) =>
      context.addIssue({ code: 'custom', path: [field], message })
    if (split.slug !== category) refuse('category', 'Choose a supported inbox preset.')
    if (enabled && category === 'team' && senderDomains.length === 0) {
      refuse('senderDomains', 'Choose at least one sender domain.')
    }
    if (enabled && category === 'vip' && senderEmails.length === 0)
      refuse('senderEmails', 'Choose at least one person.')
    if (category !== 'team' && senderDomains.length > 0) refuse('senderDomains', 'Sender domains belong to Team.')
    if (category !== 'vip' && senderEmails.length > 0) refuse('senderEmails', 'Chosen people belong to VIP.')
  })

export const INBOX_SPLITS_SAVE_CONTRACT = 2

export const InboxSplitsSaveSchema = z.object({
  contract: z.literal(INBOX_SPLITS_SAVE_CONTRACT),
  splits: z
    .array(InboxSplitSaveSchema)
    .min(1)
    .max(8)
    .refine(splits => isUnique(splits.map(({ slug }) => slug)), 'Each inbox preset can be saved once.')
    .refine(splits => isUnique(splits.map(({ position }) => position)), 'Each tab needs its own position.'),
})
const isUnique = (values: unknown[]) => new Set(values).size === values.length
