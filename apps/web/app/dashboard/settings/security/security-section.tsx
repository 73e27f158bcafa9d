import type { SecuritySession } from '@zenqo/contracts/settings/security.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { useState } from 'react'
import { leaveUnlessEditing } from '../../account/discard-question.tsx'
import { SettingsGroup } from '../../pieces/settings-rows.tsx'
import { useSettingsPanelActive, useSettingsViewLoaded, useWhenSeen } from '../frame/settings-panel.tsx'
import { ErrorLine, StatusLine } from '../parts/notices.tsx'
import { ButtonRow } from '../parts/rows.tsx'
import { localSession } from '../store/local-session.ts'
import { useViewStore } from '../store/use-view-store.ts'
import { createSecuritySessions } from './security-sessions.ts'

const COPY = {
  checking: 'Checking security settings…',
  retry: 'Try again',
  title: 'Where you are signed in',
  thisSession: 'This session',
  noActivity: 'Last active not recorded',
  gone: 'Signed-in session',
  review: 'Review this sign-in and end its access.',
  signedIn: 'Signed in',
  notRecorded: 'Not recorded',
  notAvailable: 'Not available',
  effect: 'Sign out ends only this session. Saved account data stays in Zenqo.',
  signOut: 'Sign out',
  signOutOwn: 'Sign out of this session',
}

const localTime = (instant: string) => new Date(instant).toLocaleString()

const describeSession = ({ location, lastActiveAt }: SecuritySession) =>
  [location, lastActiveAt ? `Last active ${localTime(lastActiveAt)}` : COPY.noActivity].filter(Boolean).join(' · ')

export function SecuritySection() {
  const [{ snapshot, error, busy }, security] = useViewStore(context => createSecuritySessions(context, localSession))
  // The id stays set after the dialog closes, so that its text doesn't change while it fades.
  const [choice, setChoice] = useState({ id: '', isOpen: false })
  const close = () => setChoice(current => ({ ...current, isOpen: false }))
  const chosen = snapshot?.sessions.find(({ id }) => id === choice.id)
  function signOut({ id, current }: SecuritySession) {
    const revoke = () => security.revoke(id, close)
    if (current) void leaveUnlessEditing(revoke)
    else void revoke()
  }
  const isShown = useSettingsPanelActive()
  useSettingsViewLoaded(snapshot, error)
  useWhenSeen(security.load)

  return (
    <>
      {error && (
        <ErrorLine retryLabel={COPY.retry} disabled={busy} onRetry={security.load}>
          {error}
        </ErrorLine>
      )}
      {!snapshot && !error && <StatusLine>{COPY.checking}</StatusLine>}
      {snapshot && (
        <SettingsGroup title={COPY.title}>
          {snapshot.sessions.map(session => (
            <ButtonRow
              key={session.id}
              icon={/iPhone|iPad|Android/.test(session.label) ? 'action.phone' : 'action.website'}
              label={session.current ? `${session.label} · ${COPY.thisSession}` : session.label}
              description={describeSession(session)}
              disabled={busy}
              onClick={() => setChoice({ id: session.id, isOpen: true })}
            />
          ))}
        </SettingsGroup>
      )}
      <Dialog
        open={choice.isOpen && isShown}
        onOpenChange={isOpen => {
          if (!isOpen && !busy) close()
        }}
      >
        <DialogContent className="max-w-110">
          <DialogHeader>
            <DialogTitle>{chosen?.label ?? COPY.gone}</DialogTitle>
            <DialogDescription>{COPY.review}</DialogDescription>
          </DialogHeader>
          {error && <ErrorLine className="px-0">{error}</ErrorLine>}
          {chosen && <SessionDetails session={chosen} busy={busy} onSignOut={() => signOut(chosen)} />}
        </DialogContent>
      </Dialog>
    </>
  )
}

function SessionDetails({ session, busy, onSignOut }: { session: SecuritySession; busy: boolean; onSignOut(): void }) {
  const { current, lastActiveAt, location } = session
  return (
    <>
      <div className="type-row-dense flex flex-col gap-1.5 rounded-lg bg-surface-2 px-4 py-3 text-ink-2">
        <p className="text-ink-1">{current ? COPY.thisSession : COPY.signedIn}</p>
        <p>Last active: {lastActiveAt ? localTime(lastActiveAt) : COPY.notRecorded}</p>
        <p>Location: {location ?? COPY.notAvailable}</p>
      </div>
      <p className="type-secondary text-ink-3">{COPY.effect}</p>
      <Button variant="danger" className="self-end" disabled={busy} onClick={onSignOut}>
        {current ? COPY.signOutOwn : COPY.signOut}
      </Button>
    </>
  )
}
