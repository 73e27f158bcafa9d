import {
  boolean,
  choice,
  constant,
  cursorSchema,
  integer,
  list as boundedList,
  nullable,
  object,
  oneOf,
  paginationInputRules,
  reference,
  text,
  timestamp,
  uri,
  type JsonSchema,
} from './blocks.ts'
import { MCP_GRAPH_VERSION, MCP_GUIDE_VERSION } from './versions.ts'

export const MCP_GRAPH_FILTER_KEYS = [
  'names',
  'currentCompanies',
  'currentTitles',
  'schools',
  'pastCompanies',
  'pastTitles',
  'fieldsOfStudy',
  'cities',
  'countries',
  'groupRefs',
]

/** The graph's lists always state their minimum. */
const list = (items: JsonSchema, maxItems: number, minItems = 0) => ({ ...boundedList(items, maxItems), minItems })

const source = choice('people', 'signals', 'calendar')
const processing = choice('empty', 'partial', 'usable', 'stale', 'failed')
const dimensions = list(text(120), 20)
const values = list(text(120), 10, 1)
const constraintField = choice(...MCP_GRAPH_FILTER_KEYS, 'industry', 'relationship')

export const MCP_GRAPH_COVERAGE_SCHEMA = object({
  version: constant(MCP_GRAPH_VERSION),
  asOf: timestamp,
  considered: list(source, 3),
  omitted: list(source, 3),
  watermarks: list(object({ source, observedAt: nullable(timestamp) }), 3),
  processing,
  missingDimensions: dimensions,
  snapshot: choice('exhaustive_within_snapshot', 'bounded_selection'),
  truncated: boolean,
  rankingUnavailable: boolean,
  readiness: list(
    object({
      source,
      state: processing,
      heldCount: integer(0),
      observedAt: nullable(timestamp),
      missingDimensions: dimensions,
    }),
    3,
  ),
})

const criteria = {
  query: text(600),
  filters: { ...object({}, Object.fromEntries(MCP_GRAPH_FILTER_KEYS.map(key => [key, values]))), minProperties: 1 },
  industry: values,
  relationship: object({
    state: choice('observed_contact', 'no_observed_contact'),
    since: timestamp,
    until: timestamp,
  }),
}

export const MCP_GRAPH_SEARCH_INPUT_SCHEMA: JsonSchema = {
  ...object({}, { ...criteria, limit: { ...integer(1, 20), default: 10 }, queryRef: reference, cursor: cursorSchema }),
  anyOf: Object.keys(criteria).map(name => ({ required: [name] })),
  ...paginationInputRules,
}

export const graphSearchOutputSchema = (fact: JsonSchema) =>
  object({
    candidates: list(
      object({
        personRef: reference,
        displayName: text(240),
        productUrl: uri(512),
        facts: list(fact, 8),
        matchedConstraints: list(
          object({
            field: constraintField,
            state: constant('satisfied'),
            matchedValues: values,
            evidenceRefs: list(reference, 2, 1),
          }),
          12,
        ),
        unknownDimensions: dimensions,
      }),
      20,
    ),
    appliedConstraints: list(object({ field: constraintField, values }), 12),
    coverage: MCP_GRAPH_COVERAGE_SCHEMA,
    page: object({
      queryRef: reference,
      pageNumber: integer(1, 5),
      nextCursor: nullable(cursorSchema),
      hasMore: boolean,
    }),
    summary: text(2000),
  })

const edge = object({
  fromRef: { ...reference, description: 'A person reference, or "self" for the approving user.' },
  toRef: reference,
  type: choice(
    'observed_contact',
    'linkedin_connection',
    'shared_employer',
    'shared_school',
    'shared_meeting',
    'observed_mutual',
  ),
  observedAt: timestamp,
  eventAt: nullable(timestamp),
  evidenceRefs: list(reference, 3, 1),
})

export const relationshipPathsOutputSchema = (fact: JsonSchema) =>
  object({
    personRef: reference,
    paths: list(
      object({ kind: choice('direct', 'two_leg', 'affiliation'), summary: text(1000), edges: list(edge, 2, 1) }),
      3,
    ),
    facts: list(fact, 18),
    emptyReason: nullable(text(600)),
    coverage: MCP_GRAPH_COVERAGE_SCHEMA,
    summary: text(2000),
  })

const nextStep = text(600)

export const connectOutputSchema = oneOf(
  object({ state: constant('approval_required'), approvalUrl: uri(1024), expiresAt: timestamp, nextStep }),
  object(
    {
      state: constant('connected'),
      capabilities: list(text(80), 12),
      catalogRevision: text(128),
      guideVersion: constant(MCP_GUIDE_VERSION),
      coverage: MCP_GRAPH_COVERAGE_SCHEMA,
      nextStep,
      actions: list(
        object({ channel: choice('email', 'linkedin', 'discovery'), state: choice('ready', 'unavailable') }),
        3,
      ),
    },
    { retryAfterSeconds: integer(15, 300) },
  ),
  object({ state: constant('reconnect_pending'), nextStep }),
)
