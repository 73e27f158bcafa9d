import { MAIL_PROVIDERS } from '@zenqo/contracts/settings/connections.ts'
import type { ProviderIdentity } from '@zenqo/contracts/settings/provider-status.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useState, type ReactNode } from 'react'
import { INBOX_HREF } from '../navigation/mail-address.ts'
import { RowBody, SETTINGS_CARD, SETTINGS_HEADING } from '../pieces/settings-rows.tsx'
import { connectProvider, signInAgain } from './connect-provider.ts'
import { ConnectionTile } from './connection-tile.tsx'
import { useConnectionsStore } from './connections-store.tsx'
import { AddIcon } from './icons.tsx'
import { mailKind } from './kinds.ts'
import { makeDefault, removeAccount } from './mail/account-actions.ts'
import { AccountRow } from './mail/account-row.tsx'
import { onMailSignInEnded } from './mail/pending-sign-in.ts'
import { providerName } from './provider-status.ts'
import { ROW_BUTTON } from './views/row-button.ts'

const COPY = {
  title: 'Mail accounts',
  description: 'The mail accounts connected to zenqo.',
  add: 'Add account',
  choose: 'Choose Gmail or Outlook.',
  removeTitle: (email: string) => `Remove ${email}?`,
  removeEffect: (provider: string) =>
    `Its mail, drafts and calendar leave zenqo on all your devices. Nothing changes in ${provider}. Your people and notes stay.`,
  remove: 'Remove',
  cancel: 'Cancel',
  done: 'Done',
}

type View = { kind: 'list'; takesFocus?: boolean } | { kind: 'add' } | { kind: 'remove'; account: ProviderIdentity }
const LIST: View = { kind: 'list' }
/** Each change of view removes the focused button, so the next view focuses one of its own. */
const BACK_IN_LIST: View = { kind: 'list', takesFocus: true }

export interface MailAccountsPanelProps {
  accounts: readonly ProviderIdentity[]
  onDone?: () => void
  /** Whether it stands in a page instead of a dialog. */
  inline?: boolean
  /** Where a provider's sign-in returns to. */
  next?: string
}

/** Lists the mail accounts, and adds, repairs and removes them. */
export function MailAccountsPanel({ accounts, onDone, inline = false, next = INBOX_HREF }: MailAccountsPanelProps) {
  const { store } = useConnectionsStore()
  const [view, setView] = useState(LIST)
  const [busy, setBusy] = useState(false)
  useLifetimeEffect(() => onMailSignInEnded(() => setView(view => (view.kind === 'add' ? LIST : view))), [])

  async function remove(account: ProviderIdentity) {
    setBusy(true)
    if (await removeAccount(account, store)) setView(BACK_IN_LIST)
    setBusy(false)
  }

  const cancel = (
    <Button
      key={view.kind}
      variant="secondary"
      autoFocus={view.kind === 'remove'}
      className="scroll-mt-40"
      onClick={() => setView(BACK_IN_LIST)}
    >
      {COPY.cancel}
    </Button>
  )

  if (view.kind === 'remove') {
    const { account } = view
    return (
      <Frame
        inline={inline}
        title={COPY.removeTitle(account.email)}
        description={COPY.removeEffect(providerName(account))}
      >
        {cancel}
        <Button variant="danger" disabled={busy} onClick={() => void remove(account)}>
          {COPY.remove}
        </Button>
      </Frame>
    )
  }

  if (view.kind === 'add') {
    const choices = MAIL_PROVIDERS.map((provider, index) => (
      <li key={provider}>
        <button
          type="button"
          autoFocus={index === 0}
          className={`${ROW_BUTTON} scroll-mt-16`}
          onClick={() => void connectProvider({ provider, next })}
        >
          <ConnectionTile kind={mailKind(provider)} />
          <RowBody index={index}>
            <span className="type-row-dense flex-1">{providerName({ provider })}</span>
            <AddIcon className="mr-4.25 text-ink-3" />
          </RowBody>
        </button>
      </li>
    ))
    return (
      <Frame inline={inline} title={COPY.add} description={COPY.choose} rows={choices}>
        {cancel}
      </Frame>
    )
  }

  const rows = accounts.map((account, index) => (
    <AccountRow
      key={account.connectionId}
      account={account}
      index={index}
      onSignIn={() => void signInAgain(account, next)}
      onMakeDefault={() => void makeDefault(account, store)}
      onRemove={() => setView({ kind: 'remove', account })}
    />
  ))
  return (
    <Frame inline={inline} title={COPY.title} description={COPY.description} rows={rows}>
      <Button variant="secondary" autoFocus={view.takesFocus} onClick={() => setView({ kind: 'add' })}>
        {COPY.add}
      </Button>
      {onDone && <Button onClick={onDone}>{COPY.done}</Button>}
    </Frame>
  )
}

interface FrameProps {
  inline: boolean
  title: string
  /** Above rows it is for screen readers only. */
  description: string
  rows?: readonly ReactNode[]
  /** The buttons. */
  children: ReactNode
}

function Frame({ inline, title, description, rows, children }: FrameProps) {
  const Title = inline ? 'h3' : DialogTitle
  const Description = inline ? 'p' : DialogDescription
  return (
    <div>
      <Title className={cn('wrap-break-word', inline ? SETTINGS_HEADING : 'mb-3 pr-8', !rows && 'leading-snug')}>
        {title}
      </Title>
      <Description
        className={cn('type-secondary text-ink-3', inline && !rows && `${SETTINGS_CARD} p-4`, rows && 'sr-only')}
      >
        {description}
      </Description>
      {rows && rows.length > 0 && <ul className={SETTINGS_CARD}>{rows}</ul>}
      <div className={cn('flex gap-2', inline ? 'mt-3' : 'mt-4 justify-end')}>{children}</div>
    </div>
  )
}

export interface MailAccountsDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  accounts: readonly ProviderIdentity[]
}

export const MailAccountsDialog = ({ open, onOpenChange, accounts }: MailAccountsDialogProps) => (
  <Dialog open={open} onOpenChange={next => onOpenChange(next)}>
    <DialogContent>
      <MailAccountsPanel accounts={accounts} onDone={() => onOpenChange(false)} />
    </DialogContent>
  </Dialog>
)
