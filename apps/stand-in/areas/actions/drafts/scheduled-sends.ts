import type { ApprovalStatus, SendStatus } from '@zenqo/contracts/chat/approval.ts'
import { isUuid } from '@zenqo/contracts/fields.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy, queryRows, readRows, writeRows } from '../../../database/query.ts'
import { openSchedule } from '../../../records/schedule.ts'
import { asText } from '../../../sample/world/moments.ts'
import type { AreaContext } from '../../area.ts'
import { sendDraft } from '../../mail/send.ts'
import { approvalRecords, changeApproval } from '../approval-records.ts'
import { changeDraftState, type Draft } from './drafts.ts'

/** How long a mail without a time is queued, and how long any is being sent. */
const STEP_MS = 1000

/** Mail that goes out when it is due. Its `scheduled_emails` row says how far it is. */
export function scheduledSends(server: AreaContext) {
  const { database, owner, time } = server

  /** Moves the row from one status to the next, and its draft and approval along. Returns null if it had another. */
  async function advance(id: string, from: string, to: 'sending' | 'sent' | 'failed' | 'cancelled', reason?: string) {
    const returnsToDrafts = to === 'failed' || to === 'cancelled'
    const draftId = await database.write(async transaction => {
      const [row] = await queryRows(
        transaction,
        sql<{ draftId: string }>`UPDATE scheduled_emails s SET status = ${to}, failure_reason = ${reason ?? null},
            sent_at = ${to === 'sent' ? asText(time.now()) : null}, updated_at = now()
          WHERE id = ${id} AND status = ${from} AND ${ownedBy(owner, 's')} RETURNING draft_message_id AS "draftId"`,
      )
      if (row && returnsToDrafts) await queryRows(transaction, moveDraft(row.draftId, null))
      return row?.draftId ?? null
    })
    if (!draftId) return null
    changeDraftState(server, draftId, returnsToDrafts ? { status: 'draft', scheduledFor: null } : { status: to })
    const status: ApprovalStatus = to === 'cancelled' ? 'rejected' : to
    for (const { part } of server.records(approvalRecords).values()) {
      if (part.scheduledEmailId === id) changeApproval(server, part.approvalId, { status })
    }
    return draftId
  }

  type Job = { step: 'begin' } | { step: 'deliver'; draftId: string } | { step: 'cancel' }
  const schedule = openSchedule<Job>(server, 'actions.sends', async (job, id) => {
    if (job.step === 'cancel') await advance(id, 'queued', 'cancelled')
    else if (job.step === 'begin') {
      const draftId = await advance(id, 'queued', 'sending')
      if (draftId) schedule.set(id, time.now() + STEP_MS, { step: 'deliver', draftId })
    } else {
      const result = await database.write(transaction => sendDraft(transaction, owner, job.draftId, time.now()))
      await (result.ok ? advance(id, 'sending', 'sent') : advance(id, 'sending', 'failed', result.message))
    }
  })

  return {
    /** Takes the draft out of Drafts until it is sent, and returns the id of its `scheduled_emails` row. */
    async queue({ part }: Draft): Promise<string> {
      const dueAt = Math.max(Date.parse(part.scheduledFor ?? '') || 0, time.now() + STEP_MS)
      const id = crypto.randomUUID()
      await writeRows(
        database,
        sql`WITH m AS (${moveDraft(part.draftId, dueAt)} RETURNING *)
          INSERT INTO scheduled_emails (id, user_id, workspace_id, connection_id, draft_message_id, thread_id, in_reply_to,
            to_emails, cc_emails, bcc_emails, from_email, subject, body_html, body_text, email_type, scheduled_for, approved_at)
          SELECT ${id}, user_id, workspace_id, connection_id, id, thread_id, in_reply_to, to_recipients, cc_recipients,
            bcc_recipients, ${part.from}, coalesce(subject, ''), coalesce(body_html, ''), ${part.body}, 'manual', scheduled_at, now()
          FROM m`,
      )
      changeDraftState(server, part.draftId, { status: 'queued' })
      schedule.set(id, dueAt, { step: 'begin' })
      return id
    },
    /** Returns false when it is too late. */
    async cancel(id: string) {
      const isCancelled = (await advance(id, 'queued', 'cancelled')) !== null
      if (isCancelled) schedule.cancel(id)
      return isCancelled
    },
    /** As if the user did it on another device. */
    cancelAt: (id: string, at: number) => schedule.set(id, at, { step: 'cancel' }),
    async status(id: string): Promise<SendStatus | undefined> {
      const query = sql<SendStatus>`SELECT status, failure_reason AS "failureReason" FROM scheduled_emails s
        WHERE id = ${id} AND ${ownedBy(owner, 's')}`
      return isUuid(id) ? (await readRows(database, query))[0] : undefined
    },
  }
}

/** Out of Drafts until `dueAt`; with null, back there. */
const moveDraft = (draftId: string, dueAt: number | null) => sql`
  UPDATE mailbox_messages SET folder = ${dueAt === null ? 'drafts' : 'scheduled'},
    scheduled_at = ${dueAt === null ? null : asText(dueAt)}, updated_at = now()
  WHERE id = ${draftId} AND is_draft`
