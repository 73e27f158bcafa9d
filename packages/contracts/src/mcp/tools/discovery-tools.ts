/*
 * Declares the tools that start, poll and cancel discovery runs. A start tool answers with a run
 * whose `runRef` is the input of the matching get and cancel tools, and all of them answer in the
 * same run shape. Two builders set the fields that the tools share, so an entry gives only its own
 * name, scopes, hints and input. LinkedIn runs and people runs have separate get and cancel tools,
 * with the same scopes as the tools that start them.
 */
import {
  choice,
  idempotencyKeySchema as idempotencyKey,
  integer,
  list,
  object,
  reference,
  text,
} from '../schemas/blocks.ts'
import { discoveryRunSchema } from '../schemas/receipts.ts'
import { defineTool, reads, writes, type McpScope, type ToolDefinition } from './tool.ts'

const LINKEDIN_SCOPES: McpScope[] = ['discover:linkedin']
/**
 * `discover_people` requires both LinkedIn host capabilities, and this list holds the LinkedIn
 * scope beside the two for people.
 */
const PEOPLE_SCOPES: McpScope[] = ['discover:people', 'read:people', 'discover:linkedin']

/**
 * Leaves out the fields that the builders set, so an entry that names one of them does not
 * compile.
 */
type Discovery = Omit<ToolDefinition, 'category' | 'rateLimitClass' | 'outputSchema'>
/**
 * `as const` keeps `'discovery'` a literal type; as a plain `string` it would not fit `category`.
 */
const shared = { category: 'discovery', outputSchema: discoveryRunSchema } as const

/**
 * The fixed values follow `...tool`, so they win over the entry's. The availability set here also
 * replaces the `server` default of `defineTool`.
 */
const startsRun = (tool: Discovery) =>
  defineTool({
    ...tool,
    ...shared,
    rateLimitClass: 'discovery_start',
    availability: 'mac_daemon_live_and_runtime_proven',
  })
/**
 * Sets no availability, so polling and cancelling get the `server` default. Cancelling shares the
 * `status_poll` rate class with polling.
 */
const followsRun = (tool: Discovery) => defineTool({ ...tool, ...shared, rateLimitClass: 'status_poll' })

const pollInput = object({ runRef: reference })
/**
 * Cancelling changes the run, so it takes an idempotency key, which polling does not need.
 */
const cancelInput = object({ runRef: reference, idempotencyKey })

/**
 * In the input schemas `text` and `list` take the maximum first and `integer` takes the minimum
 * first: `text(600, 3)` allows lengths 3 to 600, `list(reference, 6, 1)` allows 1 to 6 items, and
 * `integer(1, 25)` runs from 1 to 25.
 */
export const DISCOVERY_TOOLS = [
  startsRun({
    name: 'search_linkedin',
    description:
      'Start one bounded LinkedIn search on the user’s live Mac. Returns a run reference to poll, and no provider payload.',
    scopes: LINKEDIN_SCOPES,
    requiredHostCapabilities: ['linkedin.search_people'],
    annotations: writes('Search LinkedIn', { openWorldHint: true }),
    inputSchema: object({ query: text(600, 3), idempotencyKey }, { resultLimit: integer(1, 25) }),
  }),
  startsRun({
    name: 'inspect_linkedin_candidates',
    description: 'Start a bounded inspection of LinkedIn candidates on the user’s live Mac. You choose the candidates.',
    scopes: LINKEDIN_SCOPES,
    requiredHostCapabilities: ['linkedin.collect_candidate_evidence'],
    annotations: writes('Inspect LinkedIn candidates', { openWorldHint: true }),
    inputSchema: object({
      candidateRefs: list(reference, 6, 1),
      evidenceKinds: list(choice('identity', 'experience', 'education', 'activity', 'mutuals'), 5, 1),
      idempotencyKey,
    }),
  }),
  startsRun({
    name: 'discover_people',
    description:
      'Start a bounded search for people who fit a need, across held and permitted live evidence. Give the need, not a search plan.',
    scopes: PEOPLE_SCOPES,
    requiredHostCapabilities: ['linkedin.search_people', 'linkedin.collect_candidate_evidence'],
    annotations: writes('Discover people', { openWorldHint: true }),
    inputSchema: object({ need: text(2000, 20), idempotencyKey }, { maximumCandidates: integer(1, 20) }),
  }),
  followsRun({
    name: 'get_linkedin_run',
    description: 'Read the state and the validated evidence of one LinkedIn search or inspection.',
    scopes: LINKEDIN_SCOPES,
    annotations: reads('Get LinkedIn run', { openWorldHint: true }),
    inputSchema: pollInput,
  }),
  followsRun({
    name: 'cancel_linkedin_run',
    description: 'Cancel a queued or claimed LinkedIn run before the provider starts. Started work is never replayed.',
    scopes: LINKEDIN_SCOPES,
    annotations: writes('Cancel LinkedIn run', { destructiveHint: true }),
    inputSchema: cancelInput,
  }),
  followsRun({
    name: 'get_discovery_run',
    description: 'Read the state and the validated evidence of one discovery run.',
    scopes: PEOPLE_SCOPES,
    annotations: reads('Get discovery run', { openWorldHint: true }),
    inputSchema: pollInput,
  }),
  followsRun({
    name: 'cancel_discovery_run',
    description: 'Cancel a queued or claimed discovery run before the provider starts. Started work is never replayed.',
    scopes: PEOPLE_SCOPES,
    annotations: writes('Cancel discovery run', { destructiveHint: true }),
    inputSchema: cancelInput,
  }),
]
