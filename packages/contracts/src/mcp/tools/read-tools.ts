/*
 * Declares the tools that read the inbox, relationships, people and meetings. All but `get_inbox`
 * share one evidence output through `evidenceRead`; the inbox has an output of its own with facts,
 * page and coverage. They all use `reads`, so they are marked read-only, and none takes an
 * idempotency key. Their inputs are paged except that of `person_context`, which covers one
 * person.
 */
import { choice, integer, list, object, paged, pageSchema, reference, text, timestamp } from '../schemas/blocks.ts'
import { evidenceReadOutputSchema } from '../schemas/evidence.ts'
import { inboxCoverageSchema, inboxFactSchema, inboxViews } from '../schemas/inbox.ts'
import { defineTool, reads, type ToolDefinition } from './tool.ts'

/**
 * The category and output are set here and barred from the entry's type, so these tools cannot
 * drift apart in their result shape. Each entry still picks its own scopes and rate class.
 */
const evidenceRead = (tool: Omit<ToolDefinition, 'category' | 'outputSchema'>) =>
  defineTool({ ...tool, category: 'read', outputSchema: evidenceReadOutputSchema })

/**
 * The inbox `limit` and its `facts` list both stop at 10, so change them together.
 * `person_context` allows 5 sections, one for each choice. `get_meeting_brief` adds a `oneOf`
 * beside the paged members: `meetingRef` alone fits the first branch and both times fit the
 * second, while no arguments, a single time, or `meetingRef` with a time fit neither. The `anyOf`
 * inside `not` matters: requiring both times there would let `meetingRef` pass with one of them.
 */
export const READ_TOOLS = [
  defineTool({
    name: 'get_inbox',
    description:
      'Read bounded conversation metadata and the stored inbox labels of one view, with source references. Infers nothing and creates no drafts.',
    category: 'read',
    scopes: ['read:mail'],
    rateLimitClass: 'read_context',
    annotations: reads('Inbox'),
    inputSchema: paged(
      {},
      { view: { ...choice(...inboxViews), default: 'important' }, limit: { ...integer(1, 10), default: 10 } },
    ),
    outputSchema: object({
      summary: text(4000),
      facts: list(inboxFactSchema, 10),
      page: pageSchema,
      coverage: inboxCoverageSchema,
    }),
  }),
  evidenceRead({
    name: 'whats_changed',
    description: 'List evidence-backed relationship changes that were observed in a bounded time window.',
    scopes: ['read:people', 'read:signals'],
    rateLimitClass: 'read_standard',
    annotations: reads("What's changed"),
    inputSchema: paged({ since: timestamp }, { until: timestamp, personRef: reference }),
  }),
  evidenceRead({
    name: 'whos_drifting',
    description: 'List relationships whose observed contact rhythm is drifting.',
    scopes: ['read:people', 'read:signals'],
    rateLimitClass: 'read_standard',
    annotations: reads("Who's drifting"),
    inputSchema: paged({}, { asOf: timestamp, minimumDaysSinceTouch: integer(1, 3650) }),
  }),
  evidenceRead({
    name: 'who_do_i_know',
    description:
      'Find a bounded set of candidates for a specific need in the consenting workspace. It is not a directory.',
    scopes: ['read:people'],
    rateLimitClass: 'read_context',
    annotations: reads('Who do I know'),
    inputSchema: paged({ query: text(600, 3) }),
  }),
  evidenceRead({
    name: 'person_context',
    description:
      'Read bounded context for one person, including the promises that are open between the user and that person in both directions.',
    scopes: ['read:people', 'read:signals'],
    rateLimitClass: 'read_context',
    annotations: reads('Person context'),
    inputSchema: object(
      { personRef: reference, depth: choice('summary', 'detailed') },
      { sections: list(choice('identity', 'relationship', 'interactions', 'notes', 'signals'), 5) },
    ),
  }),
  evidenceRead({
    name: 'get_meeting_brief',
    description:
      'Read the combined context of one meeting, or of a bounded range of upcoming meetings, including open promises with the attendees. Give either meetingRef or both times.',
    scopes: ['read:people', 'read:signals', 'read:calendar'],
    rateLimitClass: 'read_context',
    annotations: reads('Meeting brief'),
    inputSchema: {
      ...paged({}, { meetingRef: reference, startsAfter: timestamp, startsBefore: timestamp }),
      oneOf: [
        { required: ['meetingRef'], not: { anyOf: [{ required: ['startsAfter'] }, { required: ['startsBefore'] }] } },
        { required: ['startsAfter', 'startsBefore'], not: { required: ['meetingRef'] } },
      ],
    },
  }),
]
