import { useDashboardEmail } from '@zenqo/hooks/dashboard-scope.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Input } from '@zenqo/ui/forms/input.tsx'
import { ConfirmDialog } from '@zenqo/ui/layers/confirm-dialog.tsx'
import { toast } from 'sonner'
import { SettingsGroup } from '../../pieces/settings-rows.tsx'
import { useSettingsViewReady } from '../frame/settings-panel.tsx'
import { Note, StatusLine } from '../parts/notices.tsx'
import { localSession } from '../store/local-session.ts'
import { useViewStore } from '../store/use-view-store.ts'
import { createAccountDeletion } from './account-deletion.ts'

const COPY = {
  unavailable: 'Your sign-in details are unavailable. Reopen Settings to try again.',
  verify: 'Verify your sign-in',
  signInAgain: (email: string) => `Sign in again as ${email}, then confirm deletion. Your account is still active.`,
  lede: 'Permanently deletes your Zenqo data, public card, invitations and connected sessions. Your Google and Microsoft mailboxes are not deleted.',
  open: 'Delete account…',
  delete: 'Delete account',
  warning:
    'This permanently deletes your Zenqo contacts, saved mail history, goals, notes, calendar data and settings. Your public card and pass updates stop working. This cannot be undone. Your provider mailboxes remain unchanged.',
  revoke: 'To revoke access at Google or Microsoft, visit their account settings.',
}
const PROVIDERS = [
  ['google', 'Continue with Google'],
  ['azure', 'Continue with Microsoft'],
] as const

export function DangerSection() {
  const email = useDashboardEmail()
  useSettingsViewReady(true, email ? 'content' : 'error')
  return email ? <DeleteAccount key={email} email={email} /> : <StatusLine>{COPY.unavailable}</StatusLine>
}

function DeleteAccount({ email }: { email: string }) {
  const [{ confirmEmail, open, busy, reauthenticate }, deletion] = useViewStore(context =>
    createAccountDeletion(context, {
      email,
      session: localSession,
      host: globalThis.zenqoDesktop,
      showError: message => void toast.error(message),
    }),
  )
  return (
    <>
      {reauthenticate && (
        <SettingsGroup title={COPY.verify}>
          <div className="flex flex-wrap gap-2 p-5">
            <p role="alert" className="type-body mb-2 w-full text-ink-2">
              {COPY.signInAgain(email)}
            </p>
            {PROVIDERS.map(([id, label]) => (
              <Button key={id} variant="secondary" disabled={busy} onClick={() => void deletion.signInAgain(id)}>
                {label}
              </Button>
            ))}
          </div>
        </SettingsGroup>
      )}
      <SettingsGroup>
        <form
          noValidate
          className="flex flex-col items-start gap-4 p-5"
          onSubmit={event => {
            event.preventDefault()
            deletion.setOpen(true)
          }}
        >
          <p className="type-body text-ink-2">{COPY.lede}</p>
          <label className="type-secondary w-full text-ink-3">
            Type <strong className="font-medium text-ink-1">{email}</strong> to confirm.
            <Input
              type="email"
              autoComplete="off"
              className="mt-2"
              value={confirmEmail}
              onChange={event => deletion.setConfirmEmail(event.target.value)}
            />
          </label>
          <Button type="submit" variant="danger" size="sm" disabled={busy || !deletion.isMatched()}>
            {COPY.open}
          </Button>
        </form>
      </SettingsGroup>
      <ConfirmDialog
        danger
        open={open}
        pending={busy}
        title={COPY.delete}
        description={COPY.warning}
        confirmLabel={COPY.delete}
        onConfirm={deletion.confirm}
        onCancel={() => deletion.setOpen(false)}
      >
        <Note className="px-0">{COPY.revoke}</Note>
      </ConfirmDialog>
    </>
  )
}
