import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { Time } from '@zenqo/ui/time/time.tsx'
import type { ComponentProps } from 'react'
import type { ThreadActor } from '../../../mailbox/thread-projection.ts'
import { MessageMenu, type MessageMenuRecord } from './message-menu.tsx'

const COPY = { noRecipients: 'No recipients', details: 'Message details', open: 'Open message' }

/** How far each control's hit area reaches beyond its box under a finger. */
const REACH = {
  portrait: 'after:-inset-1.5',
  lineOne: 'after:-inset-x-2 after:-top-[15px] after:-bottom-[11px]',
  lineTwo: 'after:-inset-x-2 after:-top-[9px] after:-bottom-[17px]',
  preview: 'after:-inset-x-2 after:-top-[7px] after:-bottom-4',
}

const Control = ({ reach, className, ...attributes }: ComponentProps<'button'> & { reach: keyof typeof REACH }) => (
  <button
    type="button"
    className={cn(
      'relative min-w-0 cursor-pointer rounded-sm text-left after:absolute after:hidden *:block *:truncate pointer-coarse:after:block',
      REACH[reach],
      focusRing,
      className,
    )}
    {...attributes}
  />
)

export interface MessageHeaderProps {
  phone: boolean
  expanded: boolean
  actor: ThreadActor
  photoUrl: string | null | undefined
  dateIso: string | null
  lineTwo: string
  preview: string
  menu: MessageMenuRecord
  detailsShown: boolean
  detailsId: string
  onOpenSender: () => void
  onToggle: () => void
  onToggleDetails: () => void
}

/** Sender and date, recipients, and while collapsed the first line. Controls that repeat another are no tab stops. */
export function MessageHeader(props: MessageHeaderProps) {
  const { phone, expanded, actor, dateIso, lineTwo, preview, detailsShown, onOpenSender } = props
  const onToggle = onSingleClick(props.onToggle)
  const from = `message from ${actor.label}`
  const togglesDetails = (what: string) => ({
    'aria-label': `${detailsShown ? 'Hide' : 'Show'} ${what}, ${from}`,
    'aria-expanded': detailsShown,
    'aria-controls': props.detailsId,
    onClick: onSingleClick(props.onToggleDetails),
  })
  const pointerOnly = { tabIndex: -1, 'aria-hidden': true }

  return (
    <div className="flex items-start gap-3">
      <Control reach="portrait" {...pointerOnly} className="mt-0.5 flex shrink-0 *:flex" onClick={onOpenSender}>
        <span>
          <PersonAvatar
            name={actor.name ?? actor.email ?? actor.label}
            seed={actor.email}
            src={props.photoUrl}
            pixels={phone ? 36 : 32}
          />
        </span>
      </Control>
      <div className={cn('flex min-w-0 flex-1 flex-col', !phone && 'gap-0.5')}>
        <div className="flex items-center">
          <Control
            reach="lineOne"
            className="type-row-dense font-medium text-ink-1 hover:underline"
            aria-label={`Open contact, ${actor.label}`}
            onClick={onOpenSender}
          >
            <span>{actor.label}</span>
          </Control>
          <Control
            reach="lineOne"
            tabIndex={-1}
            className="min-w-3 flex-1 self-stretch"
            aria-label={`${expanded ? 'Collapse' : 'Expand'} ${from}`}
            onClick={onToggle}
          />
          {expanded ? (
            <Control
              reach="lineOne"
              tabIndex={-1}
              className="type-meta shrink-0 text-ink-3 hover:text-ink-1"
              {...togglesDetails('date and addresses')}
            >
              <Time iso={dateIso} mode="message" tooltip="off" />
            </Control>
          ) : (
            <Time iso={dateIso} mode="message" className="type-meta shrink-0 text-ink-3" />
          )}
        </div>
        <div className="flex items-center justify-between gap-3">
          <Control
            reach="lineTwo"
            className={cn('type-secondary text-ink-3', expanded ? 'hover:text-ink-1' : 'flex-1')}
            {...(expanded ? togglesDetails('addresses and date') : { ...pointerOnly, onClick: onToggle })}
          >
            <span>{lineTwo || (expanded ? COPY.details : COPY.noRecipients)}</span>
          </Control>
          <MessageMenu fromLabel={actor.label} menu={props.menu} />
        </div>
        {!expanded && (
          <Control
            reach="preview"
            className="type-secondary text-ink-2"
            aria-label={`Expand ${from}${lineTwo && `, ${lineTwo}`}: ${preview}`}
            onClick={onToggle}
          >
            <span>{preview || COPY.open}</span>
          </Control>
        )}
      </div>
    </div>
  )
}
