import { mailContentSplit } from '@zenqo/contracts/mail/content-split.ts'
import { mailPreview } from '@zenqo/contracts/mail/preview.ts'
import { matchesMedia } from '@zenqo/ui/appearance/media-query.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useId, useMemo, useState } from 'react'
import type { LookChoice, MailLook } from '../../../mail-body/mail-look.ts'
import type { ProjectedMessage } from '../../../mailbox/thread-projection.ts'
import { profileHref } from '../../../navigation/addresses.ts'
import { useLocalRouter } from '../../../navigation/router.ts'
import { useContextPanelDispatch } from '../../../rail/context-panel.tsx'
import { ExpandedMessageBody, type ExpandedMessageBodyProps } from '../../body/expanded-message-body.tsx'
import { messageRecipientsLine, type SelfEmails } from '../people-lines.ts'
import { usePhoneLayout } from '../thread-column.tsx'
import { ROOM_FOR_RAIL } from '../use-correspondent-rail.ts'
import { MessageDetails } from './message-details.tsx'
import { MessageHeader, type MessageHeaderProps } from './message-header.tsx'

const SNIPPET_LENGTH = 240

const COLLAPSED =
  'relative -mx-3 rounded-[12px] p-3 before:absolute before:inset-x-3 before:top-0 before:h-px before:bg-hairline hover:bg-surface-2 hover:before:hidden'
const CARD = '-mx-3 rounded-[12px] border border-hairline bg-surface-1 px-[11px] pt-[13px] pb-[21px]'
const COLUMN = 'rounded-[12px] pt-3 pb-5'

const mailSnippetLine = (snippet: string | null) => mailPreview(snippet ?? '').slice(0, SNIPPET_LENGTH)

export interface MessageBlockProps extends Pick<
  MessageHeaderProps,
  'photoUrl' | 'menu' | 'detailsShown' | 'onToggle' | 'onToggleDetails'
> {
  message: ProjectedMessage
  /** Of the body, if that is in memory. Its preview leaves out the quoted history. */
  contentSplit: unknown
  selfEmails: SelfEmails
  isExpanded: boolean
  isUnderCursor: boolean
  onFocusMessage: () => void
  onBodyReady: ExpandedMessageBodyProps['onReady']
}

/** One message of a thread: a row of three lines, or a card with its body. A collapsed one demands no body. */
export function MessageBlock(props: MessageBlockProps) {
  const { message, contentSplit, selfEmails, isExpanded, isUnderCursor, onFocusMessage, onBodyReady, ...header } = props
  const { row, actor } = message
  const phone = usePhoneLayout()
  const router = useLocalRouter()
  const { openView } = useContextPanelDispatch()
  const detailsId = useId()
  const [lookChoice, setLookChoice] = useState<LookChoice>('auto')
  const [look, setLook] = useState<MailLook | null>(null)
  const dateIso = row.sentAt ?? row.receivedAt ?? row.createdAt
  const firstLine = useMemo(
    () => mailContentSplit(contentSplit)?.preview || mailSnippetLine(row.snippet),
    [contentSplit, row.snippet],
  )

  function openSender() {
    const { fromContactId: contactId, fromEmail, fromName } = row
    if (!contactId) header.onToggleDetails()
    else if (!matchesMedia(ROOM_FOR_RAIL)) router.push(profileHref(contactId))
    else
      openView({ type: 'profile', email: fromEmail ?? '', contactId, name: fromName ?? undefined, source: 'inbox-row' })
  }

  const className = isExpanded
    ? cn(phone ? COLUMN : CARD, isUnderCursor && 'outline outline-offset-4 outline-focus-border')
    : cn(COLLAPSED, isUnderCursor && 'bg-surface-2 before:hidden')
  return (
    <div className={cn(isExpanded && 'py-1.5')}>
      <article
        data-thread-row={isExpanded ? 'open' : 'collapsed'}
        aria-current={isUnderCursor || undefined}
        className={className}
        onFocus={onFocusMessage}
        onPointerDownCapture={isExpanded ? onFocusMessage : undefined}
      >
        <MessageHeader
          {...{ ...header, phone, actor, dateIso, detailsId }}
          expanded={isExpanded}
          lineTwo={messageRecipientsLine(row, selfEmails)}
          preview={firstLine}
          onOpenSender={openSender}
        />
        {isExpanded && (
          <div className={cn('mt-4', !phone && 'pl-11')}>
            {header.detailsShown && (
              <MessageDetails id={detailsId} row={row} dateIso={dateIso} look={look} onChooseLook={setLookChoice} />
            )}
            <ExpandedMessageBody
              msg={row}
              firstLine={firstLine}
              lookOverride={lookChoice}
              onLook={setLook}
              onReady={onBodyReady}
            />
          </div>
        )}
      </article>
    </div>
  )
}
