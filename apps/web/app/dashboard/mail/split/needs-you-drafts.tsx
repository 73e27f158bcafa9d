import type { RecoveryDraft } from '@zenqo/contracts/mail/recovery-drafts.ts'
import { formatRelative } from '@zenqo/ui/time/ages.ts'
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

export const NeedsYouDraftRows = ({ drafts, openDraft }: NeedsYouDrafts) =>
  drafts.map(item => (
    <div key={rowIdOf(item)}>
      <InboxRow
        id={rowIdOf(item)}
        dotColor="muted"
        title={item.draft.recipients.to.map(({ label }) => label).join(', ')}
        seed={item.draft.recipients.to[0]?.id}
        subtitle={item.draft.subject || item.title}
        insight={item.title}
        pill={item.needsReview.length > 0 ? COPY.review : COPY.draft}
        timestamp={formatRelative(item.createdAt)}
        actions={[]}
        onOpen={() => openDraft(item.draft)}
      />
      {item.needsReview.map(note => (
        <p key={note} className="type-caption pr-5 pb-2 pl-[288px] text-ink-3 @max-[700px]:pl-20">
          {note}
        </p>
      ))}
    </div>
  ))

export function NeedsYouDraftStatus({ status, retry }: NeedsYouDrafts) {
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
