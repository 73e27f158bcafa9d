import { INVITE_MARKER } from '@zenqo/contracts/mail/effects.ts'
import { PlaceholderGroup } from '@zenqo/ui/loading/placeholder-group.tsx'
import { openCompose } from '../../compose/compose-sessions.ts'
import { EmailBody, type EmailBodyProps } from '../../mail-body/email-body.tsx'
import { readMailto } from '../actions/mailto.ts'
import { AttachmentList } from '../attachments/attachment-list.tsx'
import { useMailCid } from '../../mailbox/use-mail-cid.ts'
import { BodyError, FirstLine, OpeningPlaceholder } from './body-states.tsx'
import { InviteRsvp } from './invite-rsvp.tsx'

/** Its `resolveCid` is the message's own, from `buildResolveCid`. */
export interface MessageContentProps extends Omit<EmailBodyProps, 'afterBody' | 'onMailto' | 'className'> {
  messageId: string
  loading: boolean
  error: string | null
  offline?: boolean
  onRetry?: (() => void) | undefined
  attachments: unknown
  /** Shown until the body is there. */
  firstLine: string
  expectsAttachment: boolean
}

const composeFromLink = (url: URL) => void openCompose({ initial: { mode: 'new', ...readMailto(url) } })

/** The body of an expanded message with its invitation and its files, or why it isn't there. */
export function MessageContent(props: MessageContentProps) {
  const {
    messageId,
    loading,
    error,
    offline = false,
    onRetry,
    attachments,
    firstLine,
    expectsAttachment,
    ...body
  } = props
  const { html, text } = body
  const resolveCid = useMailCid(html, body.resolveCid)
  if (error) return <BodyError message={error} offline={offline} firstLine={firstLine} onRetry={onRetry} />

  const hasBody = html !== null || text !== null
  const isOpening = loading && !hasBody
  return (
    <div>
      {html?.match(INVITE_MARKER)?.[1] === 'outlook' && (
        <InviteRsvp key={messageId} messageId={messageId} subject={body.subject} />
      )}
      {isOpening && <FirstLine text={firstLine} />}
      <PlaceholderGroup loading={isOpening} placeholder={<OpeningPlaceholder chip={expectsAttachment} />}>
        <EmailBody
          {...body}
          resolveCid={resolveCid}
          onMailto={composeFromLink}
          afterBody={
            <AttachmentList
              key={messageId}
              messageId={messageId}
              attachments={attachments}
              bodyHtml={html}
              bodyLoaded={!loading && hasBody}
            />
          }
        />
      </PlaceholderGroup>
    </div>
  )
}
