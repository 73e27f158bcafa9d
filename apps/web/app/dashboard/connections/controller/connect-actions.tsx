/*
 * Carries a connection from the choice of a kind to its listing on the page. `open` shows the
 * first step, `go` runs what that step confirms, and each sign-in route then reports through the
 * flow's one `sheet` value, a toast or an address change. LinkedIn and WhatsApp also mark their
 * kind as syncing and refresh repeatedly, because the server's list can lag behind the device.
 * Long waits check `lifetime` before touching the page again.
 */
import { MAC_DMG_URL } from '@zenqo/contracts/deployment.ts'
import { sleep } from '@zenqo/contracts/time.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { IMESSAGE_COPY } from '../../../sign-in/imessage-sheet/copy.ts'
import { connectProvider, couldNotConnect } from '../connect-provider.ts'
import { connectedInSnapshot } from '../first-run.ts'
import { GranolaKeyPanel } from '../granola/granola-key-panel.tsx'
import { CONNECTION_NAMES, type ConnectionKind, type ConsentKind } from '../kinds.ts'
import type { LinkedInDevice } from '../linkedin/device.ts'
import { clearLinkedInInstallIntent } from '../linkedin/install-intent.ts'
import { LinkedInBrowserStep } from '../linkedin/linkedin-browser-step.tsx'
import { writePending } from '../mail/pending-sign-in.ts'
import { desktopWhatsAppHost, parseDesktopWhatsAppState, type WhatsAppBridge } from '../whatsapp/host.ts'
import type { AppSignIn } from './app-sign-in.tsx'
import type { Flow } from './flow.ts'

/**
 * Each value is a wait before one refresh, not an offset from the start. Leaving out the
 * refreshes' own time, they begin at 0, 0.5, 1.5, 3.5 and 7.5 seconds.
 */
const LISTING_DELAYS_MS = [0, 500, 1000, 2000, 4000]

export const firstSyncLine = (name: string) => `${name} connected. First sync running.`

const COPY = {
  linkedInBack: 'LinkedIn is back. Syncing now.',
  whatsAppFailed: 'WhatsApp could not start pairing. Try again.',
  appUnavailable: 'This app is unavailable. Refresh Integrations and try again.',
  appFailed: 'This app could not be connected. Try again.',
  granolaKey: 'Granola instant notes',
}

/** Opens each kind's first step, and carries out the connection that the user confirms there. */
export function createConnectActions(flow: Flow, appSignIn: AppSignIn, linkedIn: LinkedInDevice) {
  const { scope, store, lifetime, page, setSheet } = flow

  function open(kind: ConnectionKind) {
    if (page().locked || kind === 'assistant') return
    if (kind === 'imessage') return linkIMessage(null)
    setSheet(kind === 'mcp' ? { kind } : { kind: 'consent', id: kind })
  }

  async function go(id: ConsentKind): Promise<void> {
    if (id === 'contacts') return setSheet(null)
    if (id === 'linkedin') return startLinkedIn()
    if (id === 'whatsapp') return startWhatsApp()
    // Contacts, LinkedIn and WhatsApp have returned by now, so only mailboxes and the other apps
    // record a pending sign-in. It is written before the sign-in starts.
    writePending(id)
    setSheet({ kind: 'waiting', id })
    if (id === 'gmail' || id === 'outlook') return connectProvider({ provider: id, next: page().mailNext })
    // Until the connections have loaded, or if no entry has this kind, both values are undefined
    // and the user gets the unavailable message.
    const { connectionId, serverUrl } = store.getState().connections?.apps.find(app => app.kind === id) ?? {}
    // An existing connection wins over the server's address, so an entry with both is signed in
    // again under its own id.
    const target = connectionId ? { connectionId } : serverUrl && { serverUrl }
    if (!target) return setSheet({ kind: 'error', id, message: COPY.appUnavailable })
    await appSignIn.connectApp(target).catch(() => setSheet({ kind: 'error', id, message: COPY.appFailed }))
  }

  function linkIMessage(initialPhone: string | null) {
    function onLinked() {
      setSheet(null)
      page().toast(IMESSAGE_COPY.linked)
      // The iMessage row has a fixed key, so a number linked again after an unlink could otherwise
      // stay hidden by the earlier removal.
      flow.showAgain('imessage')
      void page().refreshIMessage()
    }
    setSheet({ kind: 'imessage', initialPhone, onLinked })
  }

  function announceFirstSync(kind: 'linkedin' | 'whatsapp', line = firstSyncLine(CONNECTION_NAMES[kind])) {
    page().toast(line)
    // The kind serves as the syncing key because the connection id may not be known yet. `appRow`
    // therefore looks for the kind as well as the row key.
    void flow.runSync(kind, () => refreshUntilListed(kind))
  }

  /** The device knows of its sign-in before the server does, so the first refresh can come too early. */
  async function refreshUntilListed(kind: 'linkedin' | 'whatsapp') {
    for (const delayMs of LISTING_DELAYS_MS) {
      await sleep(flow.time, delayMs)
      // The page may have gone during the wait, so this check comes before the next refresh. When
      // the delays run out, the loop ends without a message.
      if (lifetime.aborted) return
      await store.refresh()
      const { connections } = store.getState()
      // An entry that still needs attention does not count as listed, so the loop keeps refreshing
      // until the entry has recovered.
      const app = connections?.apps.find(app => app.kind === kind && app.connectionId && !app.needsAttention)
      const isListed = kind === 'linkedin' ? connectedInSnapshot(connections).linkedinConnected : app !== undefined
      // The key has to match the one in `connected-rows.ts`: an app with the id `c1` is unhidden
      // as `app:c1`, LinkedIn as plain `linkedin`.
      if (isListed) return flow.showAgain(app ? `app:${app.connectionId}` : kind)
    }
  }

  async function startLinkedIn() {
    // Keep this one object for the whole wait. `endStep` compares by identity, so an equal copy
    // would not be recognised as the open step and the sheet would stay.
    const waiting = { kind: 'waiting', id: 'linkedin' } as const
    setSheet(waiting)
    const outcome = await linkedIn.connect()
    if (lifetime.aborted) return
    if (outcome.kind === 'failed')
      return flow.endStep(waiting, { kind: 'error', id: 'linkedin', message: outcome.message })
    if (outcome.kind === 'browser' && scope) return showLinkedInBrowserStep(scope)
    flow.endStep(waiting)
    announceFirstSync('linkedin')
  }

  function showLinkedInBrowserStep(scope: AccountScope) {
    // Read now: completing the step clears the flag.
    const wasSilent = store.getState().extensionSilent
    function onDone() {
      setSheet(null)
      // Passing undefined selects the default line of `announceFirstSync`, so only a return from
      // silence gets its own wording.
      announceFirstSync('linkedin', wasSilent ? COPY.linkedInBack : undefined)
    }
    setSheet({
      kind: 'linkedin-browser',
      body: (
        <LinkedInBrowserStep
          scope={scope}
          onDone={onDone}
          initialSilent={wasSilent}
          completeBrowser={linkedIn.completeBrowser}
        />
      ),
    })
  }

  async function startWhatsApp() {
    const host = desktopWhatsAppHost()
    if (host.kind !== 'mac') {
      window.open(MAC_DMG_URL, '_blank', 'noopener')
      return setSheet(null)
    }
    // Busy covers both calls to the bridge. The catch turns a failure into null before the flag is
    // cleared, so a rejection cannot leave the page busy.
    flow.update({ busy: true })
    // Three outcomes: true needs only a refresh, false leads to the QR code, and null means that
    // the host failed to answer.
    const isPaired = await isStillPaired(host.bridge).catch(() => null)
    flow.update({ busy: false })
    if (isPaired === null) return setSheet({ kind: 'error', id: 'whatsapp', message: COPY.whatsAppFailed })
    setSheet(null)
    if (isPaired) return store.refresh()
    const { basePath, replace } = page()
    // The base path may already have a query: `/a?b=1` becomes `/a?b=1&mcp_qr=whatsapp`, and `/a`
    // becomes `/a?mcp_qr=whatsapp`. `onQrClose` goes back to the bare base path to drop the
    // parameter.
    replace(`${basePath}${basePath.includes('?') ? '&' : '?'}mcp_qr=whatsapp`)
  }

  return {
    open,
    go,
    linkIMessage,
    startLinkedIn,
    showLinkedInBrowserStep,
    reconnectApp: (connectionId: string, name: string) =>
      appSignIn.connectApp({ connectionId }).catch(() => page().toastFailure(couldNotConnect(name))),
    showGranolaKey: () =>
      setSheet({
        kind: 'custom',
        title: COPY.granolaKey,
        body: <GranolaKeyPanel onChanged={() => void store.refresh()} />,
      }),
    closeSheet() {
      // The sheet must be read before `setSheet(null)` below, since its kind decides which cleanup
      // runs.
      const { sheet } = flow.getState()
      if (sheet?.kind === 'linkedin-browser') clearLinkedInInstallIntent()
      // The number may be linked although the answer that said so was lost.
      if (sheet?.kind === 'imessage') void page().refreshIMessage()
      appSignIn.abandon()
      setSheet(null)
    },
    /** The page stays while a mailbox signs in, so its waiting step has to be closed. */
    endMailWait() {
      // Only a mailbox's waiting step is closed. A step that the user has opened since, or another
      // app's wait, stays.
      const { sheet } = flow.getState()
      if (sheet?.kind === 'waiting' && (sheet.id === 'gmail' || sheet.id === 'outlook')) setSheet(null)
    },
    onQrConnected: () => announceFirstSync('whatsapp'),
    onQrClose() {
      page().replace(page().basePath)
      void store.refresh()
    },
  }
}

/** A host that thinks it is connected confirms with the server that it still owns the pairing. */
async function isStillPaired(bridge: WhatsAppBridge): Promise<boolean> {
  const isConnected = (value: unknown) => parseDesktopWhatsAppState(value)?.state === 'connected'
  // The second call runs only if the first reports a connection, so an unpaired host is never
  // asked to connect here. A state that cannot be parsed counts as not connected.
  return isConnected(await bridge.whatsappGetState()) && isConnected(await bridge.whatsappConnect())
}
