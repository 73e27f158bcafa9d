/*
 * Lists free calendar slots as buttons and turns a click into the text of the user's next chat
 * message. `bookingText` makes both the text passed to `onBook` and the button's accessible name,
 * so a screen reader announces exactly what will be sent. The slot buttons are disabled while the
 * chat is busy, but the button that extends the list keeps working.
 */
import type { SlotsResult } from '@zenqo/contracts/chat/tool-results.ts'
import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { useState } from 'react'
import { useIsChatBusy } from '../../../chat-session/use-agent-chat.ts'
import { MutedLine } from '../card-parts.tsx'

const INITIAL_VISIBLE = 3
/**
 * Slots past the tenth are not listed even after expanding, although the heading counts them all.
 */
const MAX_VISIBLE = 10
const ROW_CLASS = `flex w-full cursor-pointer items-baseline justify-between gap-4 px-3.5 py-2 text-left -outline-offset-2 transition-colors enabled:hover:bg-ink-1/5 disabled:cursor-default disabled:opacity-(--state-disabled-opacity) ${focusRing}`

/** The user's next turn when they pick that slot. */
export function bookingText(slot: SlotsResult['slots'][number], counterpartyName?: string | null): string {
  // An empty phrase also falls back to the label: a slot with only the label "Monday" gives "Book
  // Monday".
  const text = `Book ${slot.bookingPhrase || slot.label}`
  return counterpartyName ? `${text} with ${counterpartyName}` : text
}

export function SlotsCard({ result, onBook }: { result: SlotsResult; onBook: (text: string) => void }) {
  const { kind, slots, caveats, counterpartyName, counterpartyTimezone } = result
  const isBusy = useIsChatBusy()
  const [isExpanded, setExpanded] = useState(false)
  // This return has to stay below the hooks, because React needs the same hooks on every render.
  if (kind === 'no_visibility') return <p className="text-ink-2">Connect a calendar to find times.</p>

  const shown = slots.slice(0, isExpanded ? MAX_VISIBLE : INITIAL_VISIBLE)
  // With 12 slots, 3 are shown and min(12, 10) - 3 = 7 are hidden. Once expanded, 10 are shown,
  // the count is 0 and the button goes away.
  const hiddenCount = Math.min(slots.length, MAX_VISIBLE) - shown.length
  return (
    <div>
      <p className="text-sm font-medium text-ink-3">{`${slots.length} open times`}</p>
      <div className="my-1.5 max-w-md divide-y divide-hairline overflow-hidden rounded-lg border border-hairline-strong">
        {shown.map(slot => {
          const text = bookingText(slot, counterpartyName)
          return (
            <button
              key={slot.id}
              type="button"
              aria-label={text}
              disabled={isBusy}
              onClick={() => onBook(text)}
              className={ROW_CLASS}
            >
              <span className="tabular-nums">{slot.timeLabel || slot.label}</span>
              {slot.timezoneLabel && <span className="shrink-0 text-xs text-ink-3">{slot.timezoneLabel}</span>}
            </button>
          )
        })}
        {hiddenCount > 0 && (
          <button
            type="button"
            onClick={onSingleClick(() => setExpanded(true))}
            className={`${ROW_CLASS} text-sm text-ink-3`}
          >
            {`Show ${hiddenCount} more`}
          </button>
        )}
      </div>
      {counterpartyName && !counterpartyTimezone && (
        <MutedLine>{`Times in your timezone. ${counterpartyName}'s timezone unknown.`}</MutedLine>
      )}
      {caveats?.map(({ detail }, index) => (
        <MutedLine key={index}>{detail}</MutedLine>
      ))}
    </div>
  )
}
