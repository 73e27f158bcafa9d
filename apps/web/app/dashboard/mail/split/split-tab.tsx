import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { useCallback } from 'react'
import type { ConversationEmail } from '../../mailbox/inbox-email.ts'
import { useSplitEmails } from '../../mailbox/use-split-emails.ts'
import { describeEmail, type ListViewProps } from '../list/list-view.ts'
import { MailFirstLoad, MailReachLine } from '../list/loading-lines.tsx'
import { VirtualMailList } from '../list/virtual-mail-list.tsx'
import type { InboxRowProps } from '../rows/inbox-row.tsx'
import { useMailRowActions } from '../rows/use-mail-row-actions.ts'
import type { ResolvedSplit } from '../tabs/split-catalog.ts'
import { actPill } from './act-pill.ts'
import { NeedsYouHeader } from './needs-you-drafts.tsx'
import { useLoopActions } from './open-loops.ts'
import { useNeedsYouDrafts } from './use-needs-you-drafts.ts'

const InboxGlyph = SEMANTIC_ICONS['navigation.inbox']
const COPY = {
  nothingIn: (name: string) => `Nothing in ${name}.`,
  importantBody: 'New mail that matches this split will appear here.',
  nothingInOther: 'Nothing sorted into Other.',
}

/** The conversations of one tab, or of all mail. Needs you also has Qiro's drafts and the open loops. */
export function SplitTab({
  split,
  selectedId,
  onOpen,
  emptyState,
  noMailAccount,
}: ListViewProps & { split: ResolvedSplit }) {
  const { category } = split
  const isNeedsYou = category === 'needs_you'
  const { emails, isLoading, error, retry, window } = useSplitEmails(split)
  const needsYou = useNeedsYouDrafts(isNeedsYou)
  const loopActions = useLoopActions(isNeedsYou)
  const standardActions = useMailRowActions()

  const describeRow = useCallback(
    (email: ConversationEmail): InboxRowProps => {
      const messageId = email.messageId ?? email.id
      const target = { ...email, id: messageId, conversationId: email.messageId ? email.id : undefined }
      const pill = actPill(email, category)
      return {
        ...describeEmail(email),
        dotColor: email.isRead ? undefined : 'unread',
        highPriority: !email.isRead,
        isSelected: messageId === selectedId,
        messageCount: email.messageCount,
        ...(pill && { pill: pill.label, onPillOpen: () => onOpen(pill.sourceMessageId, email.id) }),
        actions: [...loopActions(email.id), ...standardActions(target)],
        onOpen: () => onOpen(messageId, email.id),
      }
    },
    [category, selectedId, onOpen, loopActions, standardActions],
  )

  const renderHeader = (isHeld: boolean) => isNeedsYou && <NeedsYouHeader {...needsYou} isHeld={isHeld} />
  if (window.total > 0) {
    return (
      <VirtualMailList
        listKey={`split:${split.slug}`}
        rows={emails}
        window={window}
        describeRow={describeRow}
        header={renderHeader}
      />
    )
  }

  // Also under drafts, which would otherwise look like all the mail there is.
  const isFirstLoad = isLoading && !noMailAccount
  const isEmpty = !needsYou.drafts?.length && (!isNeedsYou || needsYou.isKnown)
  return (
    <div className="flex h-full flex-col overflow-y-auto">
      {error && <MailReachLine retry={retry} />}
      <div className="pt-1.5 empty:hidden">{renderHeader(false)}</div>
      {!error && (isFirstLoad || isEmpty) && (
        <div className="min-h-0 flex-1">
          {isFirstLoad ? <MailFirstLoad /> : (emptyState ?? <SplitEmpty split={split} />)}
        </div>
      )}
    </div>
  )
}

function SplitEmpty({ split: { category, name } }: { split: ResolvedSplit }) {
  if (category === 'important') {
    return <EmptyState variant="idle" icon={InboxGlyph} title={COPY.nothingIn(name)} body={COPY.importantBody} />
  }
  return <EmptyState variant="filter" title={category === 'other' ? COPY.nothingInOther : COPY.nothingIn(name)} />
}
