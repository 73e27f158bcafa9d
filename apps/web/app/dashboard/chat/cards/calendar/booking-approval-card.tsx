import type { Approval } from '@zenqo/contracts/chat/approval.ts'
import type { CalendarReceipt } from '@zenqo/contracts/chat/calendar-operation.ts'
import { settle } from '@zenqo/ui/buttons/settle.ts'
import { useEffect } from 'react'
import { parseWebUrl } from '../../markdown/chat-links.ts'
import { ExternalLink } from '../../markdown/external-link.tsx'
import { DecisionButtons } from '../approvals/approval-action-card.tsx'
import { actionProgressLabel } from '../approvals/approval-rules.ts'
import { CARD_RULE_CLASS, CardControls, CardLine, LineButton, MutedLine } from '../card-parts.tsx'
import { ThinkingIndicator } from '../thinking-indicator.tsx'
import { useCardStore, useFollowing } from '../use-card-store.ts'
import { canUndo, succeeded } from './booking-state.ts'
import { createBookingStore } from './booking-store.ts'

const OUTCOME_WORDS: Record<CalendarReceipt['outcome'], string> = {
  booked: 'Booked',
  updated: 'Updated',
  cancelled: 'Cancelled',
  responded: 'Responded to',
  failed: 'Could not update',
  unresolved: 'Could not confirm',
}

type BookingStore = ReturnType<typeof createBookingStore>

interface BookingApprovalCardProps {
  approval: Approval
  onOutdated?: (() => void) | undefined
}

/** A calendar change that waits for the user's decision, followed to its end. */
export function BookingApprovalCard({ approval, onOutdated }: BookingApprovalCardProps) {
  const [booking, store] = useCardStore(approval, createBookingStore)
  const { operationId, isFollowing, error } = booking
  useFollowing(isFollowing ? operationId : null, store.follow)

  // The answer to the confirm was lost. The history has the operation, which is then followed.
  const isUnconfirmed = approval.status === 'pending' && booking.approval.status === 'indeterminate'
  useEffect(() => {
    if (isUnconfirmed) onOutdated?.()
  }, [isUnconfirmed, onOutdated])

  return (
    <section aria-label={booking.approval.title}>
      <BookingBody booking={booking} store={store} />
      {error && (
        <div role="status" className="mt-1 text-sm text-danger">
          <CardLine action={operationId && <LineButton onClick={store.checkAgain}>Check again</LineButton>}>
            {error}
          </CardLine>
        </div>
      )}
    </section>
  )
}

function BookingBody({ booking, store }: { booking: ReturnType<BookingStore['getState']>; store: BookingStore }) {
  const { approval, receipt, undo, isFollowing, busy, error } = booking
  if (busy || (isFollowing && !receipt && !error)) {
    // With a receipt on screen, the only request that can run is its undo.
    const isUndoing = undo === 'working' || receipt !== null
    return (
      <ThinkingIndicator current={isUndoing ? 'Undoing the calendar change' : actionProgressLabel(approval.action)} />
    )
  }
  if (receipt) {
    const onUndo = canUndo(booking) ? store.undo : undefined
    return <CalendarReceiptLines receipt={receipt} isUndone={undo === 'undone'} onUndo={onUndo} />
  }
  if (approval.status === 'rejected') {
    // "Cancelled." would say that the meeting is off.
    return <p role="status">{approval.action === 'cancel_meeting' ? 'Not cancelled.' : 'Cancelled.'}</p>
  }
  if (approval.status !== 'pending') return <p role="status">The calendar change is unconfirmed.</p>
  return (
    <div ref={settle} className="py-1">
      <div className={CARD_RULE_CLASS}>
        <div>
          {approval.preview.fields?.map(({ label, value }, index) => (
            <p key={index} className="whitespace-pre-wrap">
              <span className="text-ink-3">{`${label}: `}</span>
              {value}
            </p>
          ))}
        </div>
      </div>
      <CardControls>
        <DecisionButtons approval={approval} onDecide={store.decide} />
      </CardControls>
    </div>
  )
}

/** These addresses can be an inviter's text. */
function secureHref(address: string | undefined): string | null {
  const url = parseWebUrl(address)
  return url?.protocol === 'https:' ? url.href : null
}

interface CalendarReceiptLinesProps {
  receipt: CalendarReceipt
  isUndone: boolean
  onUndo: (() => void) | undefined
}

function CalendarReceiptLines({ receipt, isUndone, onUndo }: CalendarReceiptLinesProps) {
  const { outcome, title, eventLink, detail, conferencePending, conferenceUrl } = receipt
  const joinHref = secureHref(conferenceUrl)
  const sentence = (
    <>
      {OUTCOME_WORDS[outcome]}{' '}
      <ExternalLink href={succeeded(receipt) ? secureHref(eventLink) : null}>{title}</ExternalLink>.
    </>
  )
  return (
    <div>
      <CardLine action={onUndo && <LineButton onClick={onUndo}>Undo</LineButton>}>
        {isUndone ? 'Undone.' : sentence}
      </CardLine>
      {detail && <MutedLine>{detail}</MutedLine>}
      {conferencePending && <MutedLine>The video link is still being created.</MutedLine>}
      {!conferencePending && conferenceUrl && !isUndone && (
        <MutedLine>
          <ExternalLink href={joinHref}>{joinHref ? 'Join meeting' : conferenceUrl}</ExternalLink>
        </MutedLine>
      )}
    </div>
  )
}
