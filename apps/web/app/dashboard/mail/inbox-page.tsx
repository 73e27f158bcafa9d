import type { ListQuery } from '@zenqo/hooks/live-read/use-rows.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { useIdentityAcquisition } from '@zenqo/hooks/records/use-identity-acquisition.ts'
import { type MailboxMessage, mailboxMessageDisplay } from '@zenqo/local-db/display/mail.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { Time } from '@zenqo/ui/time/time.tsx'
import { LiveList } from '../lists/live-list.tsx'
import { RetainedViews } from '../navigation/retained-views.tsx'
import { useSearchParams } from '../navigation/router.ts'
import { Page } from '../pieces/page.tsx'
import { RecordRow } from '../pieces/record-row.tsx'
import { SearchButton } from '../pieces/search-button.tsx'
import { LinkedThread } from './linked-thread.tsx'
import { mailHref, readMailAddress } from '../navigation/mail-address.ts'
import { OpenMail } from './open-mail.tsx'

const INBOX_QUERY: ListQuery<Row> = {
  from: ({ userId, workspaceId }) => sql`
  FROM mailbox_messages WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND folder = 'inbox' AND is_deleted = false`,
  rows: (from, page) => sql`
  SELECT * ${from} ORDER BY delivery_sort_at DESC NULLS LAST, id DESC ${page}`,
}

const INBOX = { kind: 'inbox' } as const
const ACQUISITIONS = [{ table: 'mailbox_messages', acquisition: INBOX }]
const COPY = { title: 'Inbox', unknownSender: 'Unknown sender', noSubject: '(no subject)' }
const EMPTY = {
  icon: SEMANTIC_ICONS['navigation.inbox'],
  title: 'Your inbox is empty',
  body: 'New mail appears here.',
}
/** The list, and the mails that were opened last. */
const KEPT_VIEWS = 3

const renderMail = ({ id, fromName, fromEmail, subject, snippet, receivedAt, isRead }: MailboxMessage) => {
  const sender = fromName ?? fromEmail ?? COPY.unknownSender
  return (
    <RecordRow
      leading={<PersonAvatar name={sender} seed={fromEmail} />}
      name={sender}
      line={[subject ?? COPY.noSubject, snippet].filter(Boolean).join(' — ')}
      trailing={<Time iso={receivedAt} mode="message" />}
      isNew={!isRead}
      href={mailHref(id)}
    />
  )
}

export default function InboxPage() {
  const { messageId, threadId } = readMailAddress(useSearchParams())
  return (
    <>
      {threadId && <LinkedThread id={threadId} />}
      <RetainedViews activeKey={threadId ? null : (messageId ?? 'list')} securityKey={null} limit={KEPT_VIEWS}>
        {messageId ? <OpenMail id={messageId} /> : <MailList />}
      </RetainedViews>
    </>
  )
}

function MailList() {
  const rest = useIdentityAcquisition('mailbox_messages', INBOX, true)
  return (
    <Page title={COPY.title} trailing={<SearchButton />}>
      <LiveList
        ariaLabel={COPY.title}
        name="inbox.all"
        query={INBOX_QUERY}
        acquisitions={ACQUISITIONS}
        rest={rest}
        read={mailboxMessageDisplay}
        renderRow={renderMail}
        empty={EMPTY}
      />
    </Page>
  )
}
