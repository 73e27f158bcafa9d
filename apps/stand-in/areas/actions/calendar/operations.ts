/*
 * Runs calendar changes as operations that finish later. A start saves a running operation and
 * schedules it; when its time comes, the change is written, the result is merged into the record,
 * and the approval it came from, if there is one, gets the matching status. Callers follow it by
 * polling the status. An undo is a second operation, built from the inverse that the first one
 * stored and linked to it by undoId.
 */
import type { CalendarReceipt, OperationStatus } from '@zenqo/contracts/chat/calendar-operation.ts'
import { defineRecords } from '../../../records/records.ts'
import { openSchedule } from '../../../records/schedule.ts'
import type { AreaContext } from '../../area.ts'
import { changeApproval } from '../approval-records.ts'
import { type CalendarChange, type CalendarWork, writeCalendarChange } from './calendar-change.ts'

const DURATION_MS = 2000

interface Operation extends CalendarWork {
  state: 'running' | 'completed' | 'failed' | 'unresolved'
  receipt?: CalendarReceipt
  inverse?: CalendarChange | undefined
  undoId?: string
}

const operationRecords = defineRecords<Operation>('actions.calendar-operations')
const APPROVAL_STATUSES = {
  running: 'queued',
  completed: 'sent',
  failed: 'failed',
  unresolved: 'indeterminate',
} as const

/** Changes to the calendar, which take a moment as they do at a provider. */
export function calendarOperations(server: AreaContext) {
  const { database, owner, time } = server
  const operations = server.records(operationRecords)

  async function perform({
    title,
    change,
    ending,
  }: CalendarWork): Promise<Pick<Operation, 'state' | 'receipt' | 'inverse'>> {
    if (ending === 'unresolved')
      return { state: ending, receipt: { outcome: ending, title, detail: 'Your calendar did not answer.' } }
    // Null has two sources with one result: a scene that asks for failure, which writes nothing,
    // and an event that is gone.
    const written =
      ending === 'failed' ? null : await database.write(transaction => writeCalendarChange(transaction, owner, change))
    if (!written)
      return { state: 'failed', receipt: { outcome: 'failed', title, detail: 'Your calendar refused the change.' } }
    const receipt = { ...written.receipt, ...(ending === 'conference_pending' && { conferencePending: true }) }
    // A move comes back without an inverse, so it can't be undone even when isReversible is set.
    return { state: 'completed', receipt, inverse: written.inverse }
  }

  const schedule = openSchedule<null>(server, 'actions.calendar', async (_, id) => {
    const operation = operations.get(id)!
    const result = await perform(operation)
    // The copy was read before the write was awaited. No undoId can be lost by that, because undo
    // refuses an operation until its inverse is stored.
    operations.set(id, { ...operation, ...result })
    if (operation.approvalId) changeApproval(server, operation.approvalId, { status: APPROVAL_STATUSES[result.state] })
  })

  function start(work: CalendarWork) {
    const id = crypto.randomUUID()
    operations.set(id, { ...work, state: 'running' })
    // An operation with the ending never is saved but not scheduled, so it stays running.
    if (work.ending !== 'never') schedule.set(id, time.now() + DURATION_MS, null)
    return id
  }

  const progressOf = ({ state, receipt }: Operation) => ({ terminal: state !== 'running', state, receipt })

  return {
    start,
    status(id: string): OperationStatus | null {
      const operation = operations.get(id)
      if (!operation) return null
      const { undoId } = operation
      return {
        ...progressOf(operation),
        ...(undoId && { undo: { ...progressOf(operations.get(undoId)!), operationId: undoId } }),
      }
    },
    /** Returns the id of the operation that undoes this one, the same on a repeat; null when nothing can. */
    undo(id: string) {
      const operation = operations.get(id)
      if (!operation?.isReversible || !operation.inverse) return null
      // Carries neither isReversible nor approvalId, so an undo can't be undone itself and leaves
      // the approval's status alone.
      const undoId = operation.undoId ?? start({ title: operation.title, change: operation.inverse })
      operations.set(id, { ...operation, undoId })
      return undoId
    },
  }
}
