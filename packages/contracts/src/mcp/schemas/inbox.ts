import { boolean, choice, constant, integer, list, nullable, object, reference, text, timestamp } from './blocks.ts'
import { evidenceSourceSchema } from './evidence.ts'
import { MCP_GUIDE_VERSION } from './versions.ts'

export const inboxViews = ['all', 'important', 'needs_you', 'calendar', 'other', 'waiting', 'news']

const CATEGORIES = ['conversation', 'calendar', 'transactional', 'security', 'notification', 'newsletter', 'promotion']
const ACT_TYPES = [
  'reply',
  'send',
  'send_file',
  'review',
  'decide',
  'sign',
  'pay',
  'schedule',
  'rsvp',
  'prepare',
  'introduce',
  'follow_up',
]

export const inboxLabelsSchema = object({
  state: choice('current', 'pending'),
  category: nullable(choice(...CATEGORIES)),
  needsYou: nullable(boolean),
  waiting: nullable(boolean),
  needsYouExpiresAt: nullable(timestamp),
  waitingExpiresAt: nullable(timestamp),
  inboxPile: choice('important', 'calendar', 'other'),
  memberships: object(Object.fromEntries(inboxViews.map(view => [view, boolean]))),
  classifiedAt: nullable(timestamp),
  asOf: timestamp,
  act: nullable(object({ type: choice(...ACT_TYPES), label: text(16), sourceRef: reference, expiresAt: timestamp })),
})

export const inboxFactSchema = object({
  factRef: reference,
  subject: text(240),
  claim: text(400),
  observedAt: timestamp,
  sources: list(evidenceSourceSchema, 1, 1),
  mail: object({
    senderName: nullable(text(160)),
    messageCount: integer(0),
    unreadCount: integer(0),
    lastMessageAt: timestamp,
    labels: inboxLabelsSchema,
  }),
})

export const inboxCoverageSchema = object({
  version: constant(MCP_GUIDE_VERSION),
  asOf: timestamp,
  observedThrough: timestamp,
  considered: list(constant('held_email'), 1, 1),
  processing: choice('empty', 'partial', 'usable'),
  pendingLabels: integer(0, 10),
  missingDimensions: list(text(120), 3),
  snapshot: constant('bounded_selection'),
  truncated: boolean,
})
