import type { z } from 'zod'
import type { AccountScope } from '../../engine/admission/account-scope.ts'
import type { SqlRunner } from '../../engine/sql-runner.ts'
import type { Acquisition } from '../../replication/slices/acquisition.ts'
import { rowIdentity } from '../../replication/slices/row-identity.ts'

/** Something that the user can change. The page, the outbox and the server know it by the same name and payload. */
export interface Operation<Input = unknown, Payload = unknown, Value = unknown> {
  name: string
  schema: z.ZodType<Payload, Input>
  /**
   * Makes the change in the mirror. It also runs over newer rows while the change waits for the server, so it has to come
   * to the same again. Fails with a `LocalActionError`.
   */
  apply(
    context: LocalMutationContext,
    payload: NoInfer<Payload>,
  ): Promise<LocalMutationOutcome<NoInfer<Payload>, Value>>
  /** The rows that it touches. It is made again over the server's versions of them until it has arrived. */
  targets(
    payload: NoInfer<Payload>,
    context: LocalMutationContext,
  ): readonly AffectedRow[] | Promise<readonly AffectedRow[]>
  /** What is read again from the server besides those rows, once it has decided. */
  related?: readonly Slice[]
}

export interface Slice {
  table: string
  acquisition: Acquisition
}

export interface LocalMutationContext extends AccountScope {
  /** A transaction. */
  localDb: Pick<SqlRunner, 'query'>
  /** When the user made the change, in milliseconds since 1970: what it writes carries this time. */
  intentCreatedAt: number
  /** Over what the change is made again; null the first time. */
  delivered: DeliveredRows | null
}

/** Rows that have just been written as the server has them. */
export interface DeliveredRows {
  table: string
  ids: readonly string[]
}

export interface LocalMutationOutcome<Payload, Value> {
  /** What the server gets: the payload with all that was decided here. */
  outboxPayload: Payload
  /** What the screen gets. */
  value: Value
  /** The text in whose place the change puts another. */
  replacedText?: string | undefined
}

export interface AffectedRow {
  table: string
  /** As `rowIdentity` has it. */
  id: string
  /** See `LocalMutationOutcome`. */
  replacedText?: string
}

/** Lets TypeScript infer an operation's types from its schema. */
export const defineOperation = <Input, Payload, Value>(operation: Operation<Input, Payload, Value>) => operation

/** Those of the table's rows that have an id. */
export const rowsOf = (table: string, ids: readonly (string | undefined)[]): AffectedRow[] =>
  ids.flatMap(id => (id === undefined ? [] : { table, id: rowIdentity(table, id) }))
