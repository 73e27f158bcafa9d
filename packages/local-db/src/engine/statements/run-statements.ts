import { parse, protocol } from '@electric-sql/pglite'
import type { QueryOptions, ResultSet, Row } from '../engine.ts'
import type { BackendMessage } from './backend-message.ts'
import { bindMessage } from './bind-message.ts'

const { serialize } = protocol

const MAX_REMEMBERED = 500

export interface ExchangeOptions {
  /** Whether to request a flush afterwards. */
  syncToFs?: boolean
  /** Whether a database error is thrown, instead of returned among the messages. */
  throwOnError?: boolean
  onNotice?: NonNullable<QueryOptions['onNotice']>
}

/** What it takes to run statements: a backend that speaks the database's protocol. */
export interface Backend {
  parsers: Record<number | string, (text: string, typeId?: number) => unknown>
  serializers: Record<number | string, (value: unknown) => string>
  /** The parameters' type ids of statements that have run, by their text. To ask for them costs a round trip. */
  parameterTypes: Map<string, number[]>
  execProtocolStream(message: Uint8Array, options: ExchangeOptions): Promise<BackendMessage[]>
  _handleBlob(blob?: Blob): Promise<void>
  _getWrittenBlob(): Promise<Blob | undefined>
  _cleanupBlob(): Promise<void>
}

/** Runs one statement with its parameters. */
export async function runStatement<R = Row>(
  backend: Backend,
  sql: string,
  params: readonly unknown[] | null | undefined,
  options: QueryOptions = {},
): Promise<ResultSet<R>> {
  return withBlob(backend, options, async () => {
    const results = readResults(backend, await runRawStatement(backend, sql, params, options), options)
    return (await withWrittenBlob(backend, results))[0] as ResultSet<R>
  })
}

/** As `runStatement`, but returns the backend's messages, for `readResults`. They can go to another thread first. */
export async function runRawStatement(
  backend: Backend,
  sql: string,
  params: readonly unknown[] | null | undefined,
  options: QueryOptions = {},
): Promise<BackendMessage[]> {
  const { paramTypes = [] } = options
  const prepare = serialize.parse({ text: sql, types: paramTypes })
  const values = params ?? []
  const convert = (typeIds: number[]) => values.map((value, i) => asText(backend, typeIds[i], value, options))
  const run = (values: (string | null)[]) => [
    ...bindMessage(values),
    serialize.describe({ type: 'P' }),
    serialize.execute({}),
    serialize.sync(),
  ]
  try {
    const known = values.every((_, i) => paramTypes[i]) ? paramTypes : backend.parameterTypes.get(sql)
    if (known) return await exchange(backend, [prepare, ...run(convert(known))], options)
    const texts = await describe(backend, prepare, options, typeIds => {
      if (paramTypes.length === 0) remember(backend, sql, typeIds)
      return convert(typeIds)
    })
    return await exchange(backend, run(texts), options)
  } catch (error) {
    // The types may be out of date: another window may have changed the statement's tables.
    backend.parameterTypes.delete(sql)
    throw withStatement(error, sql, params, options)
  }
}

function remember({ parameterTypes }: Backend, sql: string, typeIds: number[]) {
  if (parameterTypes.size >= MAX_REMEMBERED) parameterTypes.clear()
  parameterTypes.set(sql, typeIds)
}

/** Runs a script of any number of statements. */
export async function runScript(backend: Backend, sql: string, options: QueryOptions = {}): Promise<ResultSet[]> {
  return withBlob(backend, options, async () => {
    try {
      const results = readResults(backend, await exchange(backend, [serialize.query(sql)], options), options)
      return await withWrittenBlob(backend, results)
    } catch (error) {
      throw withStatement(error, sql, undefined, options)
    }
  })
}

/** The type ids of a statement's parameters. */
export async function describeParameters(backend: Backend, sql: string): Promise<number[]> {
  const question = [serialize.parse({ text: sql }), serialize.describe({ type: 'S' }), serialize.sync()]
  return parse.parseDescribeStatementResults(await send(backend, question, {}))
}

/**
 * Sends no sync, since the statement is run next and ends with one. After a failure, even of `convert`, nothing is run,
 * so the sync is sent here.
 */
async function describe<T>(
  backend: Backend,
  prepare: Uint8Array,
  options: QueryOptions,
  convert: (typeIds: number[]) => T,
) {
  try {
    const described = await send(backend, [prepare, serialize.describe({ type: 'S' })], options)
    return convert(parse.parseDescribeStatementResults(described))
  } catch (error) {
    await send(backend, [serialize.sync()], {})
    throw error
  }
}

async function exchange(backend: Backend, parts: Uint8Array[], options: QueryOptions): Promise<BackendMessage[]> {
  const replies = await send(backend, parts, options)
  if (replies.some(changesTables)) backend.parameterTypes.clear()
  return replies
}

/** The results that the backend's messages hold. */
export function readResults({ parsers }: Pick<Backend, 'parsers'>, replies: BackendMessage[], options: QueryOptions) {
  const results = parse.parseResults(replies, parsers, {
    ...(options.rowMode && { rowMode: options.rowMode }),
    ...(options.parsers && { parsers: options.parsers }),
  })
  return results.map((result): ResultSet => ({ ...result, affectedRows: result.affectedRows ?? 0 }))
}

async function withWrittenBlob(backend: Backend, results: ResultSet[]) {
  const last = results.at(-1)
  const blob = results.some(({ command }) => command === 'COPY') ? await backend._getWrittenBlob() : undefined
  if (last && blob) last.blob = blob
  return results
}

/** Whether a statement has written rows of a table. */
export const changesRows = (replies: readonly BackendMessage[]) =>
  replies.some(
    reply =>
      reply.name === 'commandComplete' &&
      'text' in reply &&
      /^(INSERT|UPDATE|DELETE|COPY|MERGE)\b.* [1-9]/.test(String(reply.text)),
  )

const changesTables = (reply: BackendMessage) =>
  reply.name === 'commandComplete' && 'text' in reply && /^(CREATE|ALTER|DROP) (TABLE|TYPE)/.test(String(reply.text))

function send(backend: Backend, parts: Uint8Array[], { onNotice }: QueryOptions) {
  return backend.execProtocolStream(joined(parts), {
    syncToFs: false,
    throwOnError: true,
    ...(onNotice && { onNotice }),
  })
}

function joined(parts: Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}

function asText(backend: Backend, typeId: number | undefined, value: unknown, options: QueryOptions): string | null {
  if (value === null || value === undefined) return null
  const serializer = typeId === undefined ? undefined : (options.serializers?.[typeId] ?? backend.serializers[typeId])
  return serializer ? serializer(value) : String(value)
}

async function withBlob<T>(backend: Backend, options: QueryOptions, run: () => Promise<T>): Promise<T> {
  if (!options.blob) return run()
  await backend._handleBlob(options.blob)
  try {
    return await run()
  } finally {
    await backend._cleanupBlob()
  }
}

/** For the debugger only: enumerable properties reach logs, and parameters are people's data. */
export function withStatement(error: unknown, sql: string, params: unknown, options: QueryOptions): unknown {
  if (!(error instanceof Error)) return error
  return Object.defineProperties(error, {
    query: { value: sql, configurable: true },
    params: { value: params, configurable: true },
    queryOptions: { value: options, configurable: true },
  })
}
