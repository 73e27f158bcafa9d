import { readMailAddress } from '../navigation/mail-address.ts'
import { RetainedViews } from '../navigation/retained-views.tsx'
import { useSearchParams } from '../navigation/router.ts'
import { LinkedThread } from './linked-thread.tsx'
import { OpenMail } from './open-mail.tsx'
import { SplitInbox } from './split-inbox.tsx'

/** The list, and the mails that were opened last. */
const KEPT_VIEWS = 3

export default function InboxPage() {
  const { messageId, threadId } = readMailAddress(useSearchParams())
  return (
    <>
      {threadId && <LinkedThread id={threadId} />}
      <RetainedViews activeKey={threadId ? null : (messageId ?? 'list')} securityKey={null} limit={KEPT_VIEWS}>
        {messageId ? <OpenMail id={messageId} /> : <SplitInbox />}
      </RetainedViews>
    </>
  )
}
