import type { RecoveryDraft } from '@zenqo/contracts/mail/recovery-drafts.ts'
import { formatRelative } from '@zenqo/ui/time/ages.ts'
import { useState } from 'react'
import { MailStatusLine } from '../list/loading-lines.tsx'
import { InboxRow } from '../rows/inbox-row.tsx'
import type { NeedsYouDrafts } from './use-needs-you-drafts.ts'

const COPY = {
  draft: 'Draft',
  review: 'Review draft',
  loading: 'Loading drafts…',
  failed: 'Saved drafts could not refresh.',
  offline: 'Connect to refresh saved drafts.',
}

const rowIdOf = ({ itemId, draftId }: RecoveryDraft) => `recovery:${itemId}:${draftId}`

interface NeedsYouHeaderProps extends Omit<NeedsYouDrafts, 'isKnown'> {
  /** Keeps all as it is, so that the mails below stay in their places. A draft that has gone can't be opened. */
  isHeld: boolean
}

export function NeedsYouHeader({ drafts, status, retry, openDraft, isHeld }: NeedsYouHeaderProps) {
  const [shown, setShown] = useState({ drafts, status })
  if (!isHeld && (shown.drafts !== drafts || shown.status !== status)) setShown({ drafts, status })
  return (
    <>
      <NeedsYouDraftRows shown={shown.drafts ?? []} drafts={drafts ?? []} openDraft={openDraft} />
      <NeedsYouDraftStatus status={shown.status} retry={retry} />
    </>
  )
}

interface NeedsYouDraftRowsProps extends Pick<NeedsYouDrafts, 'openDraft'> {
  shown: readonly RecoveryDraft[]
  drafts: readonly RecoveryDraft[]
}

function NeedsYouDraftRows({ shown, drafts, openDraft }: NeedsYouDraftRowsProps) {
  return shown.map(item => {
    const id = rowIdOf(item)
    const latest = drafts.find(other => rowIdOf(other) === id)
    return (
      <div key={id}>
        <InboxRow
          id={id}
          dotColor="muted"
          title={item.draft.recipients.to.map(({ label }) => label).join(', ')}
          seed={item.draft.recipients.to[0]?.id}
          subtitle={item.draft.subject || item.title}
          insight={item.title}
          pill={item.needsReview.length > 0 ? COPY.review : COPY.draft}
          timestamp={formatRelative(item.createdAt)}
          isLeaving={!latest}
          actions={[]}
          onOpen={() => latest && openDraft(latest.draft)}
        />
        {item.needsReview.map(note => (
          <p key={note} className="type-caption pr-5 pb-2 pl-[288px] text-ink-3 @max-[700px]:pl-20">
            {note}
          </p>
        ))}
      </div>
    )
  })
}

function NeedsYouDraftStatus({ status, retry }: Pick<NeedsYouDrafts, 'status' | 'retry'>) {
  if (status === 'loading') {
    return (
      <div className="animate-late">
        <MailStatusLine text={COPY.loading} />
      </div>
    )
  }
  if (status === 'error') return <MailStatusLine text={COPY.failed} retry={retry} />
  return status === 'offline' && <MailStatusLine text={COPY.offline} />
}
