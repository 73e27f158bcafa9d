import { Button } from '@zenqo/ui/buttons/button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { StoredDraft } from '../../mailbox/use-draft.ts'
import { ThreadColumn } from '../thread/thread-column.tsx'
import type { ShownThread } from '../thread/use-shown-thread.ts'
import { ReplyDock } from './reply-dock.tsx'
import { replyAllId } from './reply-prefill.ts'
import type { ReplyHandoff } from './use-reply-handoff.ts'

const DraftGlyph = SEMANTIC_ICONS['action.editDraft']
const COPY = {
  continue: 'Continue draft',
  opening: 'Opening draft…',
  failed: 'Couldn’t open this draft. Check your connection and try again.',
  retry: 'Retry',
  cancel: 'Cancel',
}

function DraftEntryFeedback({ entry, onCancel }: { entry: StoredDraft; onCancel: () => void }) {
  const hasFailed = entry.status === 'failure'
  return (
    <div
      role={hasFailed ? 'alert' : 'status'}
      className="type-secondary flex min-h-12 items-center gap-2 rounded-[12px] border border-hairline pr-2 pl-4 text-ink-3"
    >
      <p className="flex-1">{hasFailed ? COPY.failed : COPY.opening}</p>
      {hasFailed && (
        <Button variant="secondary" size="sm" onClick={entry.retry}>
          {COPY.retry}
        </Button>
      )}
      <Button variant="tertiary" size="sm" onClick={onCancel}>
        {COPY.cancel}
      </Button>
    </div>
  )
}

export interface ReplyAreaProps {
  thread: ShownThread
  handoff: ReplyHandoff
  forwardId: string
  /** Draws a line towards the messages, while they go on behind it. */
  edge: boolean
}

/** The frame under the messages, with the dock or what that is waiting for. */
export function ReplyArea({ thread, handoff, forwardId, edge }: ReplyAreaProps) {
  const { dock, entry, offeredDraftId, dispatch } = handoff
  if (!dock && !entry) return null
  return (
    <div
      className={cn(
        'shrink-0 border-t pt-3 pb-5 transition-colors',
        // The minimised drafts would cover the dock's buttons.
        'in-[.zenqo-dashboard:has(>[data-draft-pills])]:pb-20',
        edge ? 'border-hairline' : 'border-transparent',
      )}
    >
      <ThreadColumn className="flex flex-col gap-2 px-7">
        {offeredDraftId && (
          <Button
            variant="secondary"
            size="sm"
            className="self-start"
            onClick={() => void handoff.continueDraft(offeredDraftId)}
          >
            <DraftGlyph />
            {COPY.continue}
          </Button>
        )}
        {dock && (
          <ReplyDock
            key={dock.record.seq}
            {...dock}
            forwardId={forwardId}
            replyAllId={replyAllId(
              thread.messages.map(({ row }) => row),
              dock.record.parent,
              thread.myEmails,
            )}
            thread={dock.parent.row.threadId || thread.messageId}
            openedId={thread.messageId}
            myEmails={thread.myEmails}
            contactFirstName={thread.senders.get(dock.parent.row.fromContactId)?.firstName ?? null}
            report={dispatch}
          />
        )}
        {entry && <DraftEntryFeedback entry={entry} onCancel={handoff.cancelEntry} />}
      </ThreadColumn>
    </div>
  )
}
