import { REVERSIBLE_ACTIONS } from '@zenqo/contracts/chat/action-catalogue.ts'
import type { Approval } from '@zenqo/contracts/chat/approval.ts'
import type { CalendarReceipt, OperationStatus } from '@zenqo/contracts/chat/calendar-operation.ts'

export interface Booking {
  approval: Approval
  /** The approval's operation, or the undo of it. */
  operationId: string | null
  /** The operation is being polled. */
  isFollowing: boolean
  receipt: CalendarReceipt | null
  undo: 'idle' | 'working' | 'undone' | 'unconfirmed'
  error: string | null
}

export const initialBooking = (approval: Approval): Booking => ({
  approval,
  operationId: approval.operationId ?? null,
  isFollowing: approval.operationId !== undefined,
  receipt: null,
  undo: 'idle',
  error: null,
})

export const succeeded = ({ outcome }: CalendarReceipt) => outcome !== 'failed' && outcome !== 'unresolved'

export const canUndo = ({ approval, receipt, undo }: Booking) =>
  receipt !== null &&
  succeeded(receipt) &&
  undo === 'idle' &&
  approval.status === 'sent' &&
  approval.operationId !== undefined &&
  REVERSIBLE_ACTIONS.has(approval.action)

export const followUndo = (booking: Booking, operationId: string): Booking => ({
  ...booking,
  operationId,
  isFollowing: true,
  receipt: null,
  undo: 'working',
})

/** Takes in one status response. An undo in it, also one from another window, replaces the operation. */
export function withStatus(booking: Booking, status: OperationStatus): Booking {
  if (status.undo) return withStatus(followUndo(booking, status.undo.operationId), status.undo)
  const { terminal, state, receipt } = status
  if (!terminal || !receipt) return booking

  const ended = { ...booking, isFollowing: false, error: null }
  const wasUndoing = booking.undo === 'working'
  if (state === 'completed' && succeeded(receipt)) {
    const approval: Approval = { ...booking.approval, status: 'sent' }
    return { ...ended, approval, receipt, undo: wasUndoing ? 'undone' : booking.undo }
  }
  const isFailed = state === 'failed'
  return {
    ...ended,
    approval: { ...booking.approval, status: isFailed ? 'failed' : 'indeterminate' },
    receipt: { ...receipt, outcome: isFailed ? 'failed' : 'unresolved' },
    undo: wasUndoing ? 'unconfirmed' : booking.undo,
  }
}
