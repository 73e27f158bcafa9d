import { idAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useDispatchArchive, useDispatchUnarchive } from '@zenqo/hooks/local-actions/mail.ts'
import { useScopedQuery } from '@zenqo/hooks/records/use-scoped-query.ts'
import { type MailboxMessage, mailboxMessageDisplay } from '@zenqo/local-db/display/mail.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { Time } from '@zenqo/ui/time/time.tsx'
import { lazy, Suspense, useEffect } from 'react'
import { INBOX_HREF } from '../navigation/mail-address.ts'
import { PageBack } from '../navigation/page-back.tsx'
import { usePrimaryViewReady } from '../navigation/primary-view.tsx'
import { formatFireLabel } from '../pieces/fire-label.ts'
import { Page } from '../pieces/page.tsx'
import { useContextPanelDispatch } from '../rail/context-panel.tsx'
import { publishSelection } from '../shell-signals/current-selection.ts'
import { openSnoozePalette } from '../shell-signals/signals.ts'
import { runMailActions } from './actions/run-mail-actions.ts'
import { useMailUnsubscribe } from './actions/use-mail-unsubscribe.ts'

const ExpandedMessageBody = lazy(async () => ({
  default: (await import('./body/expanded-message-body.tsx')).ExpandedMessageBody,
}))
const ArchiveGlyph = SEMANTIC_ICONS['action.archive']
const SnoozeGlyph = SEMANTIC_ICONS['action.snooze']
const MailGlyph = SEMANTIC_ICONS['navigation.inbox']
const MAIL_SQL = 'SELECT * FROM mailbox_messages WHERE user_id = $1 AND workspace_id = $2 AND id = $3'
const COPY = {
  noSubject: '(no subject)',
  snooze: 'Snooze',
  archive: 'Archive',
  unsubscribe: 'Unsubscribe',
  noMail: 'Waiting for this conversation to sync.',
  archived: 'Archived',
  snoozed: (until: string) => `Snoozed until ${formatFireLabel(new Date(until), new Date())}`,
}

/** Where a mail has gone that is no longer in the inbox. */
function whereabouts({ folder, snoozedUntil }: MailboxMessage): string | null {
  if (folder === 'snoozed' && snoozedUntil) return COPY.snoozed(snoozedUntil)
  return folder === 'archive' ? COPY.archived : null
}

/** One mail. While it is shown, commands act on it. */
export function OpenMail({ id }: { id: string }) {
  const { data, isLoading } = useScopedQuery(MAIL_SQL, id, idAcquisitions('mailbox_messages', [id]))
  const mail = data[0] ? mailboxMessageDisplay(data[0]) : null
  const unsubscribe = useMailUnsubscribe(mail && id)
  const archive = useDispatchArchive()
  const unarchive = useDispatchUnarchive()
  const archiving = { key: 'archive', label: COPY.archived, onClick: () => archive(id), undo: () => unarchive(id) }
  usePrimaryViewReady(!isLoading, mail ? 'content' : 'empty')

  useEffect(() => {
    publishSelection({ kind: 'thread', id })
    return () => publishSelection(null)
  }, [id])

  const { showProfile } = useContextPanelDispatch()
  const subject = mail?.subject ?? COPY.noSubject
  const sender = mail?.fromName ?? mail?.fromEmail ?? ''
  return (
    <Page
      title={mail ? subject : ''}
      leading={<PageBack parentHref={INBOX_HREF} parentLabel="Inbox" />}
      trailing={
        <>
          <p role="status" className="type-secondary shrink-0 text-ink-3">
            {mail && whereabouts(mail)}
          </p>
          {unsubscribe.available && (
            <Button variant="tertiary" size="sm" onClick={() => void unsubscribe.run()}>
              {COPY.unsubscribe}
            </Button>
          )}
          {mail?.folder === 'inbox' && (
            <Button variant="tertiary" size="sm" onClick={() => void runMailActions([archiving])}>
              <ArchiveGlyph />
              {COPY.archive}
            </Button>
          )}
          <Button
            variant="tertiary"
            size="sm"
            disabled={!mail}
            onClick={() =>
              openSnoozePalette({
                entityType: 'email',
                entityId: id,
                sourceTitle: subject,
                sourcePreview: mail?.snippet ?? null,
              })
            }
          >
            <SnoozeGlyph />
            {COPY.snooze}
          </Button>
        </>
      }
    >
      {!mail && !isLoading && <EmptyState variant="idle" icon={MailGlyph} title={COPY.noMail} />}
      {mail && (
        <article className="h-full overflow-y-auto px-6 py-8 [scrollbar-gutter:stable_both-edges] *:mx-auto *:max-w-[672px]">
          <header className="mb-6 flex items-center gap-3.5">
            <PersonAvatar name={sender} seed={mail.fromEmail} />
            <div className="min-w-0 flex-1">
              <button
                type="button"
                className="type-row block max-w-full cursor-pointer truncate text-ink-1 hover:underline"
                onClick={() => showProfile(mail.fromEmail ?? '', mail.fromContactId ?? undefined, 'inbox-row', sender)}
              >
                {sender}
              </button>
              <p className="type-secondary truncate text-ink-3">{mail.fromEmail}</p>
            </div>
            <Time iso={mail.receivedAt} mode="messageLong" className="type-meta text-ink-4" />
          </header>
          <Suspense>
            <ExpandedMessageBody msg={mail} firstLine={mail.snippet ?? ''} />
          </Suspense>
        </article>
      )}
    </Page>
  )
}
