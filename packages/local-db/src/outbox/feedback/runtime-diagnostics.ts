/*
 * Checks diagnostics from the single failure up to the whole report. The schemas build on each
 * other: failures go into events, events into a session, and a session with earlier sessions and
 * system crashes makes the exported schema. Unknown keys are refused at each level. The parts have
 * limits of their own, but together they could still exceed `MAX_BYTES`, so the last step measures
 * the complete JSON.
 */
import { boundedText, timestamp, uuid } from '@zenqo/contracts/fields.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { utf8ByteLength } from '@zenqo/contracts/utf8-length.ts'
import { z } from 'zod'
import { tableContracts } from '../../schema/table-contracts.ts'

/**
 * Counted in UTF-8 bytes, not characters: a text of 1,000 euro signs takes 3,000.
 */
const MAX_BYTES = 1_048_576
const OPERATIONS = ['admission', 'sync', 'inbox', 'feed', 'groups', 'ui']
const STAGES = [
  'begin',
  'admission',
  'checkpoint',
  'changes',
  'snapshot',
  'decode',
  'commit',
  'localRead',
  'refresh',
  'complete',
  'toast',
]
const FAILURE_KINDS = [
  'not_authenticated',
  'http',
  'schema_upgrade_required',
  'transport',
  'http_decode',
  'invalid_admission',
  'retired',
  'invalid_response',
  'shape_expired',
  'transaction_limit',
  'invalid_row',
  'unsupported_table',
  'account_changed',
  'decode_key_missing',
  'decode_type_mismatch',
  'decode_value_missing',
  'decode_corrupt',
  'decode_unknown',
  'NSCocoaErrorDomain',
  'NSURLErrorDomain',
  'NSPOSIXErrorDomain',
  'NSSQLiteErrorDomain',
  'unclassified',
  'materialize_schema',
  'materialize_event_schema',
  'materialize_workspace',
  'materialize_owner',
  'materialize_event_kind',
  'materialize_payload',
  'materialize_identity',
  'materialize_contract',
  'materialize_pending',
  'sync_fetch',
  'sync_persist',
  'projection_unavailable',
]
const SERVER_CODES = [
  'AUTH_FORBIDDEN',
  'AUTH_REQUIRED',
  'INTERNAL_ERROR',
  'schema_upgrade_required',
  'table_not_found',
  'source_unavailable',
  'invalid_acquisition',
  'session_rejected',
  'context_unavailable',
  'membership_revoked',
  'admission_changed',
]
const ADMISSION_FIELDS = ['userId', 'workspaceId', 'sessionId', 'schemaEpoch', 'verifiedAt', 'expiresAt']
/**
 * Taken from the table contracts, so a column added there is accepted as a `field` here without a
 * change.
 */
const COLUMNS = Object.values(tableContracts).flatMap(({ columns }) => columns)

const count = z.int().min(0)

const innermostFailure = z.strictObject({
  kind: z.enum(FAILURE_KINDS),
  code: z.int().optional(),
  serverCode: z.enum(SERVER_CODES).optional(),
  correlationId: uuid.optional(),
  field: z.enum([...COLUMNS, ...ADMISSION_FIELDS]).optional(),
})
/**
 * Each call adds one level. `event` nests two around `innermostFailure`, so a failure can have a
 * cause, and that cause one more. A fourth level is refused, because the innermost object is
 * strict and has no `underlying`.
 */
const causedBy = (cause: z.ZodType) => innermostFailure.extend({ underlying: z.array(cause).max(1).optional() })

/**
 * A duration can be 24 hours at most, which is 86,400,000 milliseconds. The pattern for the
 * source's operation has no slash, so a file path doesn't pass.
 */
const event = z.strictObject({
  at: timestamp,
  operation: z.enum(OPERATIONS),
  stage: z.enum(STAGES),
  table: z.enum(Object.keys(tableContracts)).optional(),
  durationMs: count.max(86_400_000).optional(),
  failure: causedBy(causedBy(innermostFailure)).optional(),
  source: z
    .strictObject({
      line: count,
      screen: z.string().regex(/^\w{1,100}$/),
      operation: z.string().regex(/^[\w .():<>-]{1,200}$/),
    })
    .optional(),
  errorId: uuid.optional(),
  admission: z
    .strictObject({
      schemaEpoch: z.int(),
      verifiedAt: z.number(),
      expiresAt: z.number(),
      ownerMatches: z.boolean(),
      workspaceMatches: z.boolean(),
    })
    .optional(),
})

/**
 * With two earlier sessions of 256 events each, a report can hold 768 events.
 */
const session = z.strictObject({
  startedAt: timestamp,
  schemaEpoch: count,
  droppedEvents: count,
  events: z.array(event).max(256),
})

/**
 * The call stack is JSON kept as text. It must start with the brace itself, so leading white space
 * is refused. `exceptionCode` is a text of digits, which can also carry numbers too large for
 * `z.int()`.
 */
const systemCrash = z.strictObject({
  receivedAt: timestamp,
  begin: timestamp,
  end: timestamp,
  callStackTree: boundedText(0, 131_072).refine(
    text => text.startsWith('{') && parseJsonAs(z.object({}), text) !== null,
  ),
  signal: z.int().optional(),
  exceptionCode: z
    .string()
    .max(30)
    .regex(/^-?\d+$/)
    .optional(),
  exceptionType: z.int().optional(),
})

/** What the phone application attaches to feedback. Every text is from a list, so none can be the user's. */
export const runtimeDiagnosticsSchema = session
  .extend({
    previousSessions: z
      .array(session.extend({ id: uuid }))
      .max(2)
      .optional(),
    systemCrashes: z.array(systemCrash).max(2).optional(),
  })
  .refine(diagnostics => utf8ByteLength(JSON.stringify(diagnostics)) <= MAX_BYTES)
