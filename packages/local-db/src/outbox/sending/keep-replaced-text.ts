import { asError } from '../../engine/as-error.ts'
import type { SqlRunner } from '../../engine/sql-runner.ts'
import type { AffectedRow } from '../operations/operation.ts'
import type { OutboxOp } from '../queue/outbox-op.ts'
import { recordConflict } from './conflict-log.ts'
import { type FlushRun, waitBriefly } from './flush-run.ts'
import type { Verdict } from './send-outcome.ts'

/** An edit that is sent sooner was made online, where the editor warns of a text from elsewhere. */
const MIN_WAIT_MS = 1000

/**
 * The server takes changes as they arrive, so one that waited offline replaces a text that was written elsewhere
 * meanwhile. To be called before it is sent: the user can get that text from the conflict log. Returns why it can't be
 * read, or null when the change can be sent.
 */
export async function keepReplacedText(run: FlushRun, op: OutboxOp): Promise<string | null> {
  let failure: string | null = 'timeout'
  async function keep() {
    try {
      await copyReplacedText(run, op)
      failure = null
    } catch (error) {
      failure = asError(error).message
    }
  }
  await waitBriefly(run, keep())
  return failure
}

async function copyReplacedText({ db, delivery, time }: FlushRun, op: OutboxOp) {
  const now = time.now()
  if (now - op.createdAt < MIN_WAIT_MS) return
  const { rows } = await db.query<{ target: Required<AffectedRow> }>(
    `SELECT affected_rows -> 0 AS target FROM _outbox_submissions
     WHERE operation_id = $1 AND affected_rows -> 0 ? 'replacedText'`,
    [op.id],
  )
  if (!rows[0]) return
  const { table, id, replacedText } = rows[0].target
  const [current] = await delivery.snapshot(table, { kind: 'ids', ids: [id] })
  const content = current?.value['content']
  const { content: newText } = op.payload as { content: string }
  if (typeof content !== 'string' || content === replacedText || content === newText) return
  // Not under the change's own id: it can still be refused, and until it arrives the text can be rewritten once more.
  const replaced = { ...op, id: `${op.id}:${String(current?.value['updated_at'])}`, payload: { id, content } }
  await db.transaction(transaction => recordConflict(transaction, replaced, { code: 'REPLACED' }, now))
}

/**
 * Forgets the texts that were not replaced after all: the change was refused, or had arrived before they were written, and
 * only its answer was lost. To be called with the verdict, once the mirror has what the server made of it.
 */
export async function forgetStandingTexts(transaction: Pick<SqlRunner, 'query'>, op: OutboxOp, { kind }: Verdict) {
  await transaction.query(
    `DELETE FROM _conflict_log WHERE row_id LIKE $1 || ':%' AND ($2 OR EXISTS (
       SELECT FROM (SELECT id, content FROM contact_notes UNION ALL SELECT id, content FROM company_notes) AS note
       WHERE id::text = dropped_payload #>> '{op,payload,id}' AND content = dropped_payload #>> '{op,payload,content}'
     ))`,
    [op.id, kind === 'rejected'],
  )
}
