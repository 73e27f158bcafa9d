import type { SettingsProjection } from '@zenqo/contracts/settings/integrations.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useRef } from 'react'
import { isFocusLost } from '../navigation/keep-focus.ts'
import { useConnectedAgainToast } from './connected-again.ts'
import { useConnectionToast } from './connection-toast.tsx'
import { ConnectionsStoreBoundary } from './connections-store.tsx'
import { useConnectionsController } from './controller/use-connections-controller.ts'
import { MailAccountsPanel } from './mail-accounts.tsx'
import { McpGrantsPanel } from './mcp/mcp-grants-panel.tsx'
import { listMailAccounts } from './provider-status.ts'
import { ConnectionSheet } from './sheet/connection-sheet.tsx'
import { ConnectionsSettingsView } from './views/connections-settings-view.tsx'
import { GetStartedView } from './views/get-started-view.tsx'
import { CheckingLine } from './views/notices.tsx'
import { OwnerWhatsAppQrDialog, WhatsAppQrDialog } from './whatsapp/whatsapp-qr-dialog.tsx'

const OLDER_ACCESS = 'These connections use older access. Remove them before reconnecting with the URL above.'

export interface ConnectionsSectionProps {
  linkedin: SettingsProjection['connections']['linkedin']
  integrations: SettingsProjection['integrations']
  /** Loads these two again. It never rejects. */
  onReload(): Promise<void>
}

/** The content of the Integrations page: the list of connections or, on a first run, the Get Started form. */
export function ConnectionsSection(props: ConnectionsSectionProps) {
  const scope = useDashboardScope()
  return (
    <ConnectionsStoreBoundary>
      <ConnectionsSectionBody key={`${scope?.userId} ${scope?.workspaceId}`} {...props} />
    </ConnectionsStoreBoundary>
  )
}

function ConnectionsSectionBody({ linkedin, integrations, onReload }: ConnectionsSectionProps) {
  const [toast, flash] = useConnectionToast()
  const page = useConnectionsController({ linkedin, onReload, toast: flash })
  const { controller } = page
  useConnectedAgainToast(page.identities)

  const olderGrants = integrations.mcpGrants.length > 0 && (
    <div className="flex flex-col gap-4 border-t border-hairline pt-5">
      <p className="type-caption text-ink-3">{OLDER_ACCESS}</p>
      <McpGrantsPanel grants={integrations.mcpGrants} onReload={controller.reload} />
    </div>
  )
  const main = useRef<HTMLDivElement>(null)
  /** A removed row takes the button with it that had the focus, and Tab would begin again at the top of the window. */
  function keepFocus() {
    if (isFocusLost()) main.current?.focus({ preventScroll: true })
  }
  const qr = { onClose: controller.onQrClose, onConnected: controller.onQrConnected }
  const { scope } = controller

  return (
    <>
      <div ref={main} tabIndex={-1} className="outline-hidden">
        <MainView page={page} />
      </div>
      <ConnectionSheet
        step={page.sheet}
        onMac={page.onMac}
        busy={page.busy}
        remoteAdmitted={integrations.remoteAdmitted}
        mcpLegacy={olderGrants}
        onClose={controller.closeSheet}
        onClosed={keepFocus}
        onGo={id => void controller.go(id)}
        onRetry={controller.open}
        onConnectApp={serverUrl => controller.connectApp({ serverUrl })}
      />
      {page.showsQr && (scope ? <OwnerWhatsAppQrDialog scope={scope} {...qr} /> : <WhatsAppQrDialog {...qr} />)}
      {toast}
    </>
  )
}

function MainView({ page }: { page: ReturnType<typeof useConnectionsController> }) {
  const { controller, state, view } = page
  if (page.isDecidingView) return <CheckingLine />
  const shared = {
    lock: page.lock,
    failed: state.connectionsFailed,
    onRetry: () => void controller.store.refresh(),
    onSelect: controller.open,
  }
  if (view.firstRun) {
    return (
      <GetStartedView
        {...shared}
        rowState={page.firstRunState}
        onMac={page.onMac}
        showContinue={view.showContinue}
        showSkip={view.showSkip}
        skipping={page.skipping}
        onSkip={() => void controller.skip()}
        onContinue={() => void controller.carryOn(view.continueSkipsTheRest)}
      />
    )
  }
  const accounts = listMailAccounts(page.identities, state.connections?.mail)
  return (
    <ConnectionsSettingsView
      {...shared}
      mail={accounts.length > 0 && <MailAccountsPanel inline accounts={accounts} next={page.mailNext} />}
      connected={page.connected}
      available={page.available}
      loading={state.connections === null && !state.connectionsFailed}
    />
  )
}
