import { memberInvitationSnapshotSchema, type MemberInvitationSnapshot } from '@zenqo/contracts/member-invitations.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { useEffect, useState } from 'react'
import { clientEnv } from '../../../window/client-env.ts'
import { settingsHref } from '../../navigation/addresses.ts'
import { SettingsGroup, SettingsRow, type SettingsRowProps } from '../../pieces/settings-rows.tsx'
import { BillingSection } from '../billing/billing-section.tsx'
import { createAccountExport, type ExportState } from '../export/account-export.ts'
import { useSettingsViewLoaded, useWhenShown } from '../frame/settings-panel.tsx'
import { INVITATIONS_PATH } from '../invitations/invitations.ts'
import { ErrorLine } from '../parts/notices.tsx'
import { Icon, LinkRow, Tile } from '../parts/rows.tsx'
import { copyText } from '../store/copy-text.ts'
import { useViewStore } from '../store/use-view-store.ts'
import { createViewState, supersedingSignals, type StoreContext } from '../store/view-store.ts'
import { WorkspaceSection } from '../workspace/workspace-section.tsx'
import { AccountFooter } from './account-footer.tsx'

const LOAD_TIMEOUT_MS = 20_000
const COPIED_MS = 1600

const COPY = {
  failed: 'Account details could not be loaded.',
  invites: 'Invites',
  invite: 'Invite',
  loading: 'Loading…',
  copy: 'Copy link',
  copied: 'Copied',
  data: 'Data',
  export: 'Export my data',
  request: 'Request',
  delete: 'Delete account',
}

export function AccountSection() {
  const [{ snapshot, failed }, { load }] = useViewStore(createInvitationSummary)
  // The invitations subpage may have changed the counts meanwhile.
  useWhenShown(load)
  useSettingsViewLoaded(snapshot, failed)
  return (
    <>
      {failed && (
        <ErrorLine className="mb-6" onRetry={load}>
          {COPY.failed}
        </ErrorLine>
      )}
      <WorkspaceSection compact />
      {clientEnv.VITE_ZENQO_BILLING_ENABLED === 'true' && <BillingSection />}
      <SettingsGroup title={COPY.invites}>
        <AccountRow
          icon="action.invite"
          label={COPY.invite}
          caption={snapshot ? inviteCaption(snapshot) : COPY.loading}
        >
          {snapshot && <CopyLinkPill link={snapshot.link} />}
        </AccountRow>
      </SettingsGroup>
      <SettingsGroup title={COPY.data}>
        <ExportRow />
      </SettingsGroup>
      <SettingsGroup className="mt-8">
        <LinkRow
          href={settingsHref('account/delete')}
          label={<span className="text-danger">{COPY.delete}</span>}
          leading={
            <Tile className="text-danger">
              <Icon name="action.close" />
            </Tile>
          }
        />
      </SettingsGroup>
      <AccountFooter />
    </>
  )
}

/** A reload keeps the last snapshot on screen. */
function createInvitationSummary({ call, lifetime }: StoreContext) {
  const { update, ...store } = createViewState({ snapshot: null as MemberInvitationSnapshot | null, failed: false })
  const nextSignal = supersedingSignals(lifetime)
  async function load() {
    const signal = nextSignal()
    update({ failed: false })
    const request = { signal, timeoutMs: LOAD_TIMEOUT_MS, schema: memberInvitationSnapshotSchema }
    const snapshot = await call(INVITATIONS_PATH, request).catch(() => null)
    if (!signal.aborted) update(snapshot ? { snapshot } : { failed: true })
  }
  return { ...store, load }
}

const inviteCaption = ({ remaining, invitations }: MemberInvitationSnapshot) =>
  `${remaining} left · ${invitations.filter(({ state }) => state === 'joined').length} joined`

const AccountRow = ({ caption, ...row }: SettingsRowProps & { caption: string }) => (
  <SettingsRow {...row} description={<span aria-live="polite">{caption}</span>} />
)

function CopyLinkPill({ link }: { link: string }) {
  /** A new object for each copy, which restarts the timer. */
  const [copied, setCopied] = useState<object | null>(null)
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(null), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copied])
  return (
    <Button variant="neutral" size="sm" onClick={async () => setCopied((await copyText(link)) ? {} : null)}>
      {copied ? COPY.copied : COPY.copy}
    </Button>
  )
}

function ExportRow() {
  const [{ status }, { request }] = useViewStore(createAccountExport)
  return (
    <AccountRow icon="action.export" label={COPY.export} caption={exportCaption(status)}>
      {status.kind !== 'preparing' && (
        <Button variant="neutral" size="sm" onClick={request}>
          {COPY.request}
        </Button>
      )}
    </AccountRow>
  )
}

function exportCaption(status: ExportState): string {
  switch (status.kind) {
    case 'idle':
      return 'Everything zenqo holds about you'
    case 'preparing':
      return 'Requested · ready soon'
    case 'failed':
      return status.message
    case 'saved':
      return `Saved · ${status.totalRecords.toLocaleString()} records`
  }
}
