import type { MailboxMessage } from '@zenqo/local-db/display/mail.ts'
import { useMemo } from 'react'
import { useMessageBody } from '../../mailbox/use-message-body.ts'
import { buildResolveCid } from '../../mailbox/attachment-chips.ts'
import { MessageContent, type MessageContentProps } from './message-content.tsx'

export interface ExpandedMessageBodyProps extends Pick<
  MessageContentProps,
  'firstLine' | 'lookOverride' | 'onLook' | 'onReady'
> {
  msg: Pick<MailboxMessage, 'id' | 'fromName' | 'fromEmail' | 'subject' | 'attachments' | 'hasAttachments'>
}

/** The body area of a message that fetches its body itself. */
export function ExpandedMessageBody({ msg, ...rest }: ExpandedMessageBodyProps) {
  const { id, attachments } = msg
  const { row, isFetching, errorMessage, offline, retry } = useMessageBody({ messageId: id })
  const resolveCid = useMemo(() => buildResolveCid(id, attachments), [id, attachments])
  return (
    <MessageContent
      {...rest}
      messageId={id}
      sender={msg.fromName ?? msg.fromEmail}
      subject={msg.subject}
      html={row?.body_html ?? null}
      text={row?.body_text ?? null}
      contentSplit={row?.content_split}
      loading={isFetching}
      error={errorMessage}
      offline={offline}
      onRetry={offline ? undefined : retry}
      resolveCid={resolveCid}
      attachments={attachments}
      expectsAttachment={msg.hasAttachments}
    />
  )
}
