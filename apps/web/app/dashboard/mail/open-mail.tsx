import { idAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useScopedQuery } from '@zenqo/hooks/records/use-scoped-query.ts'
import { type MailboxMessage, mailboxMessageDisplay } from '@zenqo/local-db/display/mail.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { Time } from '@zenqo/ui/time/time.tsx'
import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { PageBack } from '../navigation/page-back.tsx'
import { usePrimaryViewReady } from '../navigation/primary-view.tsx'
import { formatFireLabel } from '../pieces/fire-label.ts'
import { Page } from '../pieces/page.tsx'
import { publishSelection } from '../shell-signals/current-selection.ts'
import { openSnoozePalette } from '../shell-signals/signals.ts'
import { fetchMailText } from './fetch-mail-text.ts'
import { INBOX_HREF } from '../navigation/mail-address.ts'

const SnoozeGlyph = SEMANTIC_ICONS['action.snooze']
const MailGlyph = SEMANTIC_ICONS['navigation.inbox']
const MAIL_SQL = 'SELECT * FROM mailbox_messages WHERE user_id = $1 AND workspace_id = $2 AND id = $3'
const COPY = {
  noSubject: '(no subject)',
  snooze: 'Snooze',
  noBody: 'The text of this mail can’t be loaded now.',
  noMail: 'Waiting for this conversation to sync.',
  archived: 'Archived',
  snoozed: (until: string) => `Snoozed until ${formatFireLabel(new Date(until), new Date())}`,
}

/** Where a mail has gone that is no longer in the inbox. */
function whereabouts({ folder, snoozedUntil }: MailboxMessage): string | null {
  if (folder === 'snoozed' && snoozedUntil) return COPY.snoozed(snoozedUntil)
  return folder === 'archive' ? COPY.archived : null
}

/** One mail, as plain text. While it is shown, commands act on it. */
export function OpenMail({ id }: { id: string }) {
  const { data, isLoading } = useScopedQuery(MAIL_SQL, id, idAcquisitions('mailbox_messages', [id]))
  const mail = data[0] ? mailboxMessageDisplay(data[0]) : null
  const text = useQuery({ queryKey: ['mail text', id], queryFn: ({ signal }) => fetchMailText(id, signal) })
  usePrimaryViewReady(!isLoading, mail ? 'content' : 'empty')

  useEffect(() => {
    publishSelection({ kind: 'thread', id })
    return () => publishSelection(null)
  }, [id])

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
        <article className="mx-auto h-full max-w-[720px] overflow-y-auto px-6 py-8">
          <header className="flex items-center gap-3.5">
            <PersonAvatar name={sender} seed={mail.fromEmail} />
            <div className="min-w-0 flex-1">
              <p className="type-row truncate text-ink-1">{sender}</p>
              <p className="type-secondary truncate text-ink-3">{mail.fromEmail}</p>
            </div>
            <Time iso={mail.receivedAt} mode="messageLong" className="type-meta text-ink-4" />
          </header>
          <p className="type-body mt-8 whitespace-pre-wrap text-ink-2 select-text">
            {text.data ?? (text.isError ? COPY.noBody : mail.snippet)}
          </p>
        </article>
      )}
    </Page>
  )
}
