/*
 * Shows the invitations, the places still open, a form to send one and a link to share. All of its
 * state comes from the store made by `createInvitations`; clicks, typing and submits call the
 * store's methods, and the result comes back as new state. While `busy` is set, sending, retrying,
 * revoking and refreshing are disabled, but the link can still be copied.
 */
import type { MemberInvitation } from '@zenqo/contracts/member-invitations.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import { Input } from '@zenqo/ui/forms/input.tsx'
import { useId } from 'react'
import { SettingsGroup, SettingsRow } from '../../pieces/settings-rows.tsx'
import { useSettingsViewLoaded } from '../frame/settings-panel.tsx'
import { ErrorLine, Note, RETRY, StatusLine } from '../parts/notices.tsx'
import { useLoadedViewStore } from '../store/use-view-store.ts'
import { describeInvitation, invitationsLede, linkReach } from './invitation-copy.ts'
import { createInvitations, type Invitations } from './invitations.ts'

const COPY = {
  loading: 'Loading invitations…',
  refresh: 'Refresh invitations',
  revoke: 'Revoke',
  open: 'Open',
  skipsWaitlist: 'Skips the waitlist',
  sendTitle: 'Send an invitation',
  email: 'Email',
  emailAddress: 'Email address',
  example: 'name@company.com',
  send: 'Send invitation',
  linkTitle: 'Or share a link',
  link: 'Invitation link',
  copy: 'Copy',
}

export function InvitationsSection() {
  const [{ snapshot, email, error, ack, busy }, invitations] = useLoadedViewStore(createInvitations)
  useSettingsViewLoaded(snapshot, error)
  // Without a snapshot there is either the loading line or the error with its refresh button. Once
  // there is a snapshot, an error appears above the list and doesn't replace it. Each open place
  // gets its own row, so `remaining: 2` adds two. At 0 the form and the link go away, but the last
  // status line stands outside that condition, so "Sent" still shows after the last place was
  // used.
  return (
    <>
      {snapshot ? <Note>{invitationsLede(snapshot)}</Note> : !error && <StatusLine>{COPY.loading}</StatusLine>}
      {error && (
        <ErrorLine className="mt-4" retryLabel={COPY.refresh} disabled={busy} onRetry={invitations.refresh}>
          {error}
        </ErrorLine>
      )}
      {snapshot && (
        <SettingsGroup>
          {snapshot.invitations.map(invitation => (
            <InvitationRow key={invitation.id} invitation={invitation} busy={busy} invitations={invitations} />
          ))}
          {Array.from({ length: snapshot.remaining }, (_, slot) => (
            <SettingsRow key={slot} icon="action.addPeople" label={COPY.open} description={COPY.skipsWaitlist} />
          ))}
        </SettingsGroup>
      )}
      {snapshot && snapshot.remaining > 0 && (
        <>
          <InvitationForm email={email} busy={busy} invitations={invitations} />
          <SettingsGroup title={COPY.linkTitle} description={linkReach(snapshot.remaining)}>
            <SettingsRow>
              <div className="flex items-center gap-2">
                <Input readOnly aria-label={COPY.link} value={snapshot.link} onFocus={event => event.target.select()} />
                <Button variant="secondary" onClick={() => void invitations.copy(snapshot.link)}>
                  {COPY.copy}
                </Button>
              </div>
            </SettingsRow>
          </SettingsGroup>
        </>
      )}
      <StatusLine className="mt-3">{ack}</StatusLine>
    </>
  )
}

/**
 * Handed down from the section, so the rows and the form are locked by the same flag.
 */
interface ActionProps {
  busy: boolean
  invitations: Invitations
}

/**
 * A retry passes the invitation's own address and request id, so the store sends it again under
 * that id and ignores what is typed in the form.
 */
function InvitationRow({ invitation, busy, invitations }: ActionProps & { invitation: MemberInvitation }) {
  const { id, state, email, canRetry, requestId } = invitation
  // Returns before the buttons: an invitation that was accepted can be neither retried nor revoked
  // here.
  if (state === 'joined') return <SettingsRow {...describeInvitation(invitation)} icon="status.success" />
  return (
    <SettingsRow {...describeInvitation(invitation)} icon="action.invite">
      {canRetry && email && (
        <Button
          variant="secondary"
          size="sm"
          disabled={busy}
          onClick={onSingleClick(() => invitations.send(email, requestId))}
        >
          {RETRY}
        </Button>
      )}
      <Button variant="tertiary" size="sm" disabled={busy} onClick={onSingleClick(() => invitations.revoke(id))}>
        {COPY.revoke}
      </Button>
    </SettingsRow>
  )
}

/**
 * The address lives in the store, not in the form. It therefore survives when the form unmounts
 * because no place is left, and the store can empty the field after a confirmed send.
 */
function InvitationForm({ email, busy, invitations }: ActionProps & { email: string }) {
  const fieldId = useId()
  return (
    <form
      noValidate
      className="mt-8"
      onSubmit={event => {
        // Otherwise the browser would submit the form itself and load a page.
        event.preventDefault()
        // Without arguments the store takes the address from its own state. The form is
        // `noValidate`, so a malformed address gets this far and is answered with the store's
        // message instead of the browser's.
        void invitations.send()
      }}
    >
      <SettingsGroup title={COPY.sendTitle}>
        <SettingsRow>
          <div className="flex items-center gap-2">
            <label htmlFor={fieldId} className="type-row-dense mr-2 text-ink-1">
              {COPY.email}
            </label>
            <Input
              required
              id={fieldId}
              type="email"
              autoComplete="email"
              aria-label={COPY.emailAddress}
              placeholder={COPY.example}
              // Disabled, it would lose the focus, and what is typed next would act as shortcuts.
              readOnly={busy}
              value={email}
              onChange={event => invitations.setEmail(event.target.value)}
            />
            <Button type="submit" variant="secondary" aria-busy={busy} disabled={busy || email.trim() === ''}>
              {COPY.send}
            </Button>
          </div>
        </SettingsRow>
      </SettingsGroup>
    </form>
  )
}
