import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import { toStorableData } from '@zenqo/contracts/storable-text.ts'
import { sleep, systemTime, type Time } from '@zenqo/contracts/time.ts'
import { AdmissionFailure } from '../engine/admission/admission-fence.ts'
import type { LocalDbTransaction } from '../engine/local-db.ts'
import type { StructuredLogger } from '../engine/logging/logger.ts'
import { isOwnerRetirement } from '../engine/worker/is-owner-retirement.ts'
import type { AdmittedDb } from '../replication/admitted-db.ts'
import type { BroadcastBus } from '../replication/broadcast-bus.ts'
import { LocalActionError, notReady } from './operations/local-action-error.ts'
import type { LocalMutationContext, Operation } from './operations/operation.ts'
import { enqueueOp } from './queue/enqueue-op.ts'
import { makeOp } from './queue/outbox-op.ts'

const NOT_SAVED = 'This change could not be saved on this device. Try again.'
const MAX_ATTEMPTS = 5
/** Calls fail until all that began under the last owner has ended. */
const OWNER_RETRY_MS = 100

/** An operation as a screen can carry it out. */
export interface LocalMutationDescriptor<Input = unknown, Value = unknown> {
  name: string
  /** Resolves once the change shows in the mirror and is sure to be sent. Never fails. */
  invoke(input: Input): Promise<Result<Value, LocalActionError>>
  /** Makes all of the changes or none, much faster than one by one. */
  invokeAll(inputs: readonly Input[]): Promise<Result<Value[], LocalActionError>>
}

export interface LocalMutationDeps {
  db: AdmittedDb
  bus: BroadcastBus
  logger: StructuredLogger
  /** Called with the ids of the rows that a change touches, before any view can show it. */
  onChange?: (rowIds: readonly string[]) => void
  /** Nothing more is changed once it aborts. */
  signal?: AbortSignal
  time?: Time
}

/** Makes changes in the mirror and queues them for the server, both or neither. */
export const createLocalMutationFactory =
  ({ db, bus, logger, onChange, signal, time = systemTime }: LocalMutationDeps) =>
  <Input, Payload, Value>(operation: Operation<Input, Payload, Value>): LocalMutationDescriptor<Input, Value> => {
    const { name, schema } = operation

    async function make(transaction: LocalDbTransaction, payload: Payload) {
      const { userId, workspaceId } = db.admission.admission
      const intentCreatedAt = time.now()
      const scope = { userId, workspaceId }
      const context: LocalMutationContext = { ...scope, localDb: transaction, intentCreatedAt, delivered: null }
      const { outboxPayload, value, replacedText } = await operation.apply(context, payload)
      const touched = await operation.targets(outboxPayload, context)
      const targets = replacedText === undefined ? touched : touched.map(row => ({ ...row, replacedText }))
      const made = makeOp({ op: name, payload: outboxPayload, workspaceId }, intentCreatedAt)
      const { id } = await enqueueOp(transaction, made, { ...scope, targets })
      onChange?.(touched.map(row => row.id))
      return { id, value }
    }

    async function invokeAll(inputs: readonly Input[]): Promise<Result<Value[], LocalActionError>> {
      if (signal?.aborted) return err(notReady())
      // What was pasted can hold characters that no database takes.
      const payloads = schema.array().safeParse(toStorableData(inputs))
      if (!payloads.success)
        return err(new LocalActionError('VALIDATION', payloads.error.issues[0]?.message ?? NOT_SAVED))
      try {
        const changes = await saveAcrossOwners(db, time, async transaction => {
          const made: Awaited<ReturnType<typeof make>>[] = []
          for (const payload of payloads.data) made.push(await make(transaction, payload))
          return made
        })
        bus.publish({ kind: 'outbox-enqueued' })
        bus.publish({ kind: 'mutation', table: name.slice(0, name.indexOf('.')), ids: [] })
        return ok(changes.map(({ value }) => value))
      } catch (error) {
        if (error instanceof AdmissionFailure) return err(notReady())
        if (error instanceof LocalActionError) {
          logger.warn('localMutation.err', { action: name, code: error.code })
          return err(error)
        }
        logger.error('localMutation.threw', error, { action: name })
        return err(new LocalActionError('INTERNAL', NOT_SAVED, { cause: error }))
      }
    }

    return {
      name,
      invokeAll,
      async invoke(input) {
        const result = await invokeAll([input])
        return result.ok ? ok(result.data[0]!) : result
      },
    }
  }

/**
 * When the database's owner goes meanwhile, the queue tells whether the change was saved. If not, nothing of it was, and it
 * is made again under the next owner.
 */
async function saveAcrossOwners<Saved extends readonly { id: string }[]>(
  db: AdmittedDb,
  time: Time,
  save: (transaction: LocalDbTransaction) => Promise<Saved>,
): Promise<Saved> {
  async function isQueued(saved: Saved) {
    const { rows } = await db.query('SELECT FROM _outbox WHERE id = ANY ($1)', [saved.map(({ id }) => id)])
    return rows.length > 0
  }
  let done: Saved | null = null
  for (let attempt = 1; ; attempt++) {
    try {
      if (done && (await isQueued(done))) return done
      done = null
      return await db.transaction(async transaction => {
        done = await save(transaction)
        return done
      })
    } catch (error) {
      if (!isOwnerRetirement(error) || attempt === MAX_ATTEMPTS) throw error
    }
    // The queue is asked at once, before the next owner can have sent the change.
    if (done === null || attempt > 1) await sleep(time, OWNER_RETRY_MS)
  }
}
