/*
 * Declares the tools that add records and those that create drafts. Additions return a mutation
 * receipt, except `debrief`, which returns proposals that still need review. Drafts return a draft
 * receipt, whose `draftRef` and `revision` are what `request_send_approval` takes next. Every
 * input requires an idempotency key, so that a repeated call can be recognised, and no entry is
 * marked destructive.
 */
import {
  choice,
  idempotencyKeySchema as idempotencyKey,
  list,
  object,
  reference,
  text,
  timestamp,
} from '../schemas/blocks.ts'
import { debriefProposalSchema, draftReceiptSchema, mutationReceiptSchema } from '../schemas/receipts.ts'
import { defineTool, writes, type ToolDefinition } from './tool.ts'

/**
 * `outputSchema` stays with the entry, because results differ within both groups: proposals or
 * mutation receipts, email or LinkedIn drafts.
 */
type Write = Omit<ToolDefinition, 'category' | 'rateLimitClass'>

/**
 * The entry keeps its own scope, as debriefs, notes, groups and reminders each have a different
 * one.
 */
const addition = (tool: Write) => defineTool({ ...tool, category: 'additive_write', rateLimitClass: 'write_standard' })
/**
 * All drafts need the same scope, so it is set here and removed from the entry's type. No send
 * scope appears, since sending has tools of its own.
 */
const draft = (tool: Omit<Write, 'scopes'>) =>
  defineTool({ ...tool, category: 'draft', scopes: ['write:drafts'], rateLimitClass: 'write_standard' })

const evidenceRefs = list(reference, 50)
/**
 * The three email drafts share this limit. A draft receipt's `preview` stops at 12,000, so a
 * longer body does not fit in it whole.
 */
const emailBody = text(50_000)
/**
 * Passed as the second argument of `object`, which holds the optional members. The LinkedIn draft
 * takes `evidenceRefs` alone, in line with its receipt, which has no `scheduledFor`.
 */
const emailOptions = { scheduledFor: timestamp, evidenceRefs }

/**
 * `occurredAt` is optional for debriefs and notes, while a reminder must give `remindAt`. A
 * reminder also names its `targetType`, because `targetRef` can point to an email, a task or a
 * meeting. `draft_email` needs 1 to 20 recipients and a subject; `draft_reply` asks for neither
 * and gives the message instead. `create_intro_draft` keeps the connector and the target in
 * separate fields, so the two cannot be confused, and its email receipt leads into the email send
 * tools.
 */
export const WRITE_TOOLS = [
  addition({
    name: 'debrief',
    description:
      'Extract proposals for people, notes and follow-ups from a debrief, for the user to review. Never creates identities.',
    scopes: ['write:debriefs'],
    annotations: writes('Debrief'),
    inputSchema: object({ debrief: text(20_000, 20), idempotencyKey }, { occurredAt: timestamp }),
    outputSchema: debriefProposalSchema,
  }),
  addition({
    name: 'capture_note',
    description: 'Attach a private note to one existing person.',
    scopes: ['write:notes'],
    annotations: writes('Capture note'),
    inputSchema: object({ personRef: reference, note: text(10_000), idempotencyKey }, { occurredAt: timestamp }),
    outputSchema: mutationReceiptSchema,
  }),
  addition({
    name: 'create_group',
    description: 'Create a relationship group without members.',
    scopes: ['write:groups'],
    annotations: writes('Create group'),
    inputSchema: object({ name: text(120), idempotencyKey }, { description: text(1000) }),
    outputSchema: mutationReceiptSchema,
  }),
  addition({
    name: 'add_group_member',
    description: 'Add one existing person to one existing group.',
    scopes: ['write:groups'],
    annotations: writes('Add group member'),
    inputSchema: object({ groupRef: reference, personRef: reference, idempotencyKey }),
    outputSchema: mutationReceiptSchema,
  }),
  addition({
    name: 'create_reminder',
    description:
      'Set a reminder about an existing email, task or meeting. It is listed with the user’s other reminders. A task reminder takes a current task reference.',
    scopes: ['write:reminders'],
    annotations: writes('Create reminder'),
    inputSchema: object(
      { targetRef: reference, targetType: choice('email', 'task', 'meeting'), remindAt: timestamp, idempotencyKey },
      { note: text(1000) },
    ),
    outputSchema: mutationReceiptSchema,
  }),
  draft({
    name: 'draft_email',
    description: 'Draft an email that is grounded in evidence. Drafting never authorises sending.',
    annotations: writes('Draft email'),
    inputSchema: object(
      { recipientRefs: list(reference, 20, 1), subject: text(998), body: emailBody, idempotencyKey },
      emailOptions,
    ),
    outputSchema: draftReceiptSchema('email'),
  }),
  draft({
    name: 'draft_reply',
    description: 'Draft a reply to one message, named by the conversation or source reference that get_inbox returned.',
    annotations: writes('Draft reply'),
    inputSchema: object({ messageRef: reference, body: emailBody, idempotencyKey }, emailOptions),
    outputSchema: draftReceiptSchema('email'),
  }),
  draft({
    name: 'draft_linkedin_dm',
    description: 'Draft a LinkedIn direct message. It is not sent.',
    annotations: writes('Draft LinkedIn DM'),
    inputSchema: object({ recipientRef: reference, body: text(8000), idempotencyKey }, { evidenceRefs }),
    outputSchema: draftReceiptSchema('linkedin'),
  }),
  draft({
    name: 'create_intro_draft',
    description: 'Draft an email that asks one connector for an introduction to a target. It is not sent.',
    annotations: writes('Create intro draft'),
    inputSchema: object(
      { connectorRef: reference, targetRef: reference, reason: text(2000), body: emailBody, idempotencyKey },
      emailOptions,
    ),
    outputSchema: draftReceiptSchema('email'),
  }),
]
