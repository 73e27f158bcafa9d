import { join } from 'node:path'
import { CH } from '@zenqo/contracts/desktop/channels.ts'
import { sleep, type Time } from '@zenqo/contracts/time.ts'
import type { DesktopShell } from '../../../platform/desktop-shell.ts'
import { createDaemon, type Daemon } from '../../daemon/daemon.ts'
import { composeEngine } from '../../linkedin/engine.ts'
import { createConnectHost } from '../../linkedin/window/connect-host.ts'
import { createMacLocalToolHost } from '../../local-tools/create-host.ts'
import { MacLocalToolCredentialLifecycle } from '../../local-tools/credential-lifecycle.ts'
import { readMacLocalToolCredential } from '../../local-tools/credential.ts'
import { registerMacLocalToolIpc } from '../../local-tools/ipc.ts'
import { startMcpLocalSocketServer, type McpLocalSocketServer } from '../../mcp/socket-server.ts'
import { createHostClock } from '../../server/host-clock.ts'
import { createProductServer } from '../../server/product-server.ts'
import { createNetServerTransport } from '../../server/transport.ts'
import { registerWhatsAppIpc } from '../../whatsapp/ipc.ts'
import { createMacWhatsAppHost } from '../../whatsapp/mac-whatsapp-host.ts'
import { registerAppInfoIpc } from '../channels/app-info.ts'
import { registerAccountExport } from '../account-export/account-export.ts'
import { registerSaveFile } from '../save-file/save-file.ts'
import { registerApiProxy } from '../api-proxy/api-proxy.ts'
import { createDesktopAttentionStore } from '../attention/attention-store.ts'
import { answerAppPage, onAppPageMessage } from '../channels/app-page.ts'
import { mcpLocalSocketPath, mcpLocalTokenPath, RENDERER_PARTITION, SERVER_PARTITION } from '../constants.ts'
import { registerAuthIpc } from '../credential/auth-channels.ts'
import { registerAuthSessionIpc } from '../credential/auth-session.ts'
import { forgetFormerUser } from '../credential/former-user.ts'
import { discardLostSecrets } from '../credential/lost-secrets.ts'
import { createProvisioning } from '../credential/provisioning.ts'
import type { Devlog } from '../development-log.ts'
import { handleAppScheme } from '../pages/app-scheme.ts'
import { proxyDevServer } from '../pages/dev-server.ts'
import { registerPageStorageIpc } from '../pages/page-storage.ts'
import { registerProviderConnectIpc } from '../sign-in/connect-provider.ts'
import type { DeepLinks } from '../sign-in/deep-links.ts'
import { createSignIn } from '../sign-in/sign-in.ts'
import { createMacStorage } from '../storage/mac-storage.ts'
import { createSecretsVault } from '../storage/secrets-vault.ts'
import { createQuitting, type Quitting } from '../updates/quitting.ts'
import { toDesktopUpdateStatus } from '../updates/update-snapshot.ts'
import { withManualUpdateWindow } from '../updates/update-window.ts'
import { createUpdater } from '../updates/updater.ts'
import { createMainWindow } from '../window/create-main-window.ts'
import { askBeforeUpdate } from '../window/unload-veto.ts'
import { guardWebContents } from '../window/guarded-windows.ts'
import { shouldOpenLaunchWindow } from '../window/launch-rule.ts'
import { createMainWindowKeeper } from '../window/main-window.ts'
import { createLate } from './late.ts'

/** Compiling the MCP catalogue takes CPU time that the first window needs more. */
const CATALOGUE_CHECK_DELAY_MS = 10_000

export interface BootOptions {
  shell: DesktopShell
  time: Time
  devlog: Devlog
  /** Has listened since before the shell was ready, since a link can start the application. */
  deepLinks: DeepLinks
  /** Folder of the app page's files. */
  pageFiles: string
  /** Origin of the Vite server that serves the page instead, under `npm run dev`. */
  devServer?: string | undefined
  /** WhatsApp links a made-up phone. */
  hasSamplePhone: boolean
}

/**
 * Creates every long-lived component of the host, each from those before it, and last decides whether a window opens.
 * It waits only for what a former user or a lost keychain key left to clean up, and for the local relay. None of it
 * takes long.
 */
export async function boot(options: BootOptions): Promise<void> {
  const { shell, time, devlog, deepLinks, pageFiles, devServer, hasSamplePhone } = options
  const { process, system, messages } = shell
  const userData = process.userDataDirectory

  // Callbacks below refer to these before they exist.
  const lateDaemon = createLate<Daemon>()
  const lateMcpServer = createLate<McpLocalSocketServer>()
  const lateQuitting = createLate<Quitting>()
  const isQuitting = () => lateQuitting.current?.isUnderWay() ?? false
  const installUpdate = async () => {
    if (!isQuitting() && !(await askBeforeUpdate(mainWindow, { system, time }))) return false
    return (await lateQuitting.current?.requestUpdateInstall()) ?? false
  }

  // The app page and its window.
  const createGuardedWindow = guardWebContents({ shell, time })
  registerAppInfoIpc(shell, devlog)
  const pageSession = shell.session(RENDERER_PARTITION)
  if (devServer) proxyDevServer(pageSession, devServer)
  else handleAppScheme(pageSession, { directory: pageFiles, devlog })
  const pageStorage = registerPageStorageIpc(messages, pageSession)

  const updates = withManualUpdateWindow(createUpdater({ shell, time }), {
    requestInstall: installUpdate,
    createGuardedWindow,
    currentVersion: process.version,
  })
  const attention = createDesktopAttentionStore()
  const mainWindow = createMainWindowKeeper({
    create() {
      const window = createMainWindow({
        shell,
        createGuardedWindow,
        isQuitting,
        time,
        devlog,
      })
      window.onClosed(attention.endSync)
      return window
    },
    onShow: () => updates.checkNow(),
  })
  let launchDecisionMade = false
  /** For a request of the user. If the application is quitting, it starts again afterwards, with a window. */
  const openMainWindow = (route?: string) => {
    if (isQuitting()) lateQuitting.current?.reopen()
    else mainWindow.show(route)
  }
  process.onActivate(() => {
    if (launchDecisionMade) openMainWindow()
  })
  answerAppPage(messages, CH.WINDOW_ACTION_PULL, () => mainWindow.takeAction())

  const updateState = () => toDesktopUpdateStatus(process.version, updates.snapshot())
  answerAppPage(messages, CH.UPDATE_STATUS, updateState)
  answerAppPage(messages, CH.UPDATE_CHECK, () => updates.checkNow(true))
  updates.subscribe(() => mainWindow.send(CH.UPDATE_CHANGED, updateState()))
  devlog(`boot: ready, userData=${userData}, name=${process.name}`)

  // The hidden LinkedIn window.
  const connectHost = createConnectHost({ shell, createGuardedWindow, time, devlog })

  // What lasts: text, and secrets under the system's keychain.
  const storage = createMacStorage(join(userData, 'store'))
  const vault = createSecretsVault(shell.keychain, join(userData, 'vault'))
  const serverSession = shell.session(SERVER_PARTITION)
  const forgetUser = () => forgetFormerUser(storage.durable, [serverSession, connectHost])
  await discardLostSecrets(vault, forgetUser).catch(error => devlog(`boot: lost secrets are still there: ${error}`))

  // What the user does in the system's browser, and how it comes back to the page.
  const signIn = createSignIn({
    shell,
    mainWindow,
    store: storage.durable,
    time,
    devlog,
    isCredentialRefused: () => lateDaemon.current?.status.get().accountConnection === 'rejected',
  })

  // The device credential, and whom its change concerns.
  const localToolCredentials = new MacLocalToolCredentialLifecycle()
  const provisioning = createProvisioning(
    { vault, store: storage.durable },
    {
      forgetFormerUser() {
        localToolCredentials.transition()
        lateDaemon.current?.leaveUser()
        return forgetUser()
      },
      onCredentialTransition(kind) {
        attention.clear()
        localToolCredentials.transition()
        lateMcpServer.current?.notifyToolsChanged()
        signIn.credentialChanged()
        if (kind === 'revoked') {
          // Portraits, the images of mails and the people of Qiro's searches must not outlast the sign-out.
          pageSession.clearCache().catch(error => devlog(`cache not cleared: ${error}`))
          void localToolHost.forgetPeople().then(({ ok }) => {
            if (!ok) devlog('people of a search not deleted')
          })
          whatsapp.stop().catch(error => devlog(`whatsapp did not stop: ${error}`))
          return
        }
        void whatsapp.resume()
        lateDaemon.whenReady(daemon => void daemon.credentialProvisioned())
      },
    },
  )
  registerAuthIpc(messages, provisioning)
  registerAuthSessionIpc(messages, vault, pageStorage)
  answerAppPage(messages, CH.CONNECTIONS_ATTENTION, value => {
    const credential = provisioning.credentialState()
    return attention.publish(value, credential.kind === 'present' ? credential.userId : null)
  })

  // Calls to the product server.
  const serverClock = createHostClock({ system, time })
  const server = createProductServer({ session: serverSession, isDevelopment: !process.isPackaged })
  const apiProxy = registerApiProxy({ messages, server, serverClock, time })
  registerAccountExport({ shell, serverSession, time })
  registerSaveFile(shell, time)

  // LinkedIn. Reads count as blocked until the daemon exists, which watches over their pace.
  const engine = composeEngine({
    connectHost,
    messages,
    storage,
    time,
    onReauth: reason => lateDaemon.current?.onCheckpoint(`reauth:${reason}`),
    onCheckpoint: url => lateDaemon.current?.onCheckpoint(`linkedin:${url}`),
    onPacingAnomaly: () => lateDaemon.whenReady(daemon => daemon.recordPacingAnomaly()),
    recordChallenge: async () => lateDaemon.current?.recordChallenge(),
    challengeBlocked: async () => lateDaemon.current?.challengeBlocked() ?? true,
  })
  devlog('boot: engine composed (createVoyagerClient + createSessionManager)')
  // Boot doesn't wait for the feed, which may load slowly or not at all. Without a session it isn't needed until
  // the user connects.
  const loadFeed = async () => {
    if ((await engine.readiness.credentials()).kind === 'absent' || (await engine.throttlePause.leftMs()) > 0) return
    devlog('boot: connect host created (persist:linkedin), loading /feed')
    await connectHost.ensureFeedLoaded()
  }
  loadFeed().catch(error => devlog(`boot: the LinkedIn feed did not load: ${error}`))

  // WhatsApp, and the agent's tools on this computer.
  const transport = createNetServerTransport({ server, serverClock, system, time })
  const whatsapp = createMacWhatsAppHost({ userData, vault, transport, time, devlog, hasSamplePhone })
  registerWhatsAppIpc(messages, whatsapp, () => mainWindow.current?.content ?? null)
  system.onResume(() => whatsapp.onSystemResume())
  // The page then sends what it holds back for an undo.
  system.onSuspend(() => mainWindow.send(CH.SUSPENDED, undefined))

  const localToolHost = createMacLocalToolHost({
    store: storage.durable,
    serverClock,
    time,
    vault,
    serverTransport: transport,
    linkedinHttp: engine.localToolHttp,
    linkedinSession: engine.session,
    credentialLifecycle: localToolCredentials,
    runWithProviderLease: engine.runWithForegroundProviderLease,
  })
  registerMacLocalToolIpc(messages, localToolHost)
  devlog('boot: initiating-host local-tool executor ready')

  // Links of other programs. One that started the application has waited until here.
  deepLinks.onDeepLink(link => {
    if (isQuitting()) return openMainWindow()
    switch (link.kind) {
      case 'open':
        mainWindow.show()
        return process.takeFocus()
      case 'job-claim':
        mainWindow.show()
        return lateDaemon.whenReady(daemon => void daemon.claimJobFromLink(link.token))
      case 'session':
        return void signIn.receiveSession(link)
      case 'refusal':
        return signIn.receiveRefusal(link)
      case 'oauth':
        return signIn.receiveProviderResult(link)
    }
  })

  // The background work, which must not go on for a user who has signed out.
  await provisioning.finishRevocation().catch(error => devlog(`boot: the credential is still to be revoked: ${error}`))
  const daemon = createDaemon({
    shell,
    time,
    devlog,
    transport: createNetServerTransport({ server, serverClock, system, time }),
    engine,
    connectHost,
    storage,
    vault,
    updates,
    connectionsAttention: attention,
    requestReprovision: signIn.requestReprovision,
    repeatReprovisionRequest: () => mainWindow.send(CH.REPROVISION_NEEDED, undefined),
    openWindowAction: mainWindow.openAction,
    installUpdate: () => void installUpdate(),
    openMainWindow,
  })

  // The relay for assistants on this computer, which all others can do without.
  await startMcpLocalSocketServer({
    socketPath: mcpLocalSocketPath(userData),
    tokenPath: mcpLocalTokenPath(userData),
    transport,
    time,
    log(line) {
      devlog(line)
      console.error(line)
    },
    readCredential: () => readMacLocalToolCredential(vault),
    userAgent: `zenqo-desktop/${process.version}`,
  }).then(lateMcpServer.arrive, error => devlog(`boot: local relay did not start: ${error}`))
  let readiness = daemon.status.get().linkedinSessionReady
  daemon.status.subscribe(({ linkedinSessionReady }) => {
    if (linkedinSessionReady === readiness) return
    readiness = linkedinSessionReady
    lateMcpServer.current?.notifyToolsChanged()
  })

  daemon.start()
  lateDaemon.arrive(daemon)
  void whatsapp.resume()

  // Quitting waits for the page and the services, also when it is for an update.
  const quitting = createQuitting({
    shell,
    updates,
    mainWindow,
    whenChangesSettled: apiProxy.whenChangesSettled,
    shutDownServices: () => Promise.all([daemon.shutdown(), lateMcpServer.current?.close(), whatsapp.drain()]),
    time,
    devlog,
  })
  lateQuitting.arrive(quitting)
  answerAppPage(messages, CH.UPDATE_INSTALL, installUpdate)
  process.onBeforeQuit(quitting.handleBeforeQuit)
  quitting.installWhileIdle()

  // What the page asks of the daemon.
  answerAppPage(messages, CH.LINKEDIN_CONNECT, () => daemon.connectLinkedIn())
  answerAppPage(messages, CH.LINKEDIN_DISCONNECT, async () => {
    await daemon.disconnectLinkedIn()
    return true
  })
  registerProviderConnectIpc({
    messages,
    system,
    time,
    attempts: signIn.oauthAttempts,
    createOauthTicket: daemon.createOauthTicket,
  })
  answerAppPage(messages, CH.STATUS, () => daemon.status.get())
  daemon.status.subscribe(status => mainWindow.send(CH.STATUS_CHANGED, status))
  onAppPageMessage(messages, CH.FLEET_WAKE, () => void daemon.kickFleet())

  // A signed-in start shows in the menu bar alone, unless it follows an update.
  const { wasOpenedAtLogin } = process.loginItem
  const opensWindow = shouldOpenLaunchWindow({
    signedIn: provisioning.credentialState().kind === 'present',
    credentialRejected: daemon.status.get().accountConnection === 'rejected',
    wasOpenedAtLogin,
    loginDetectionVerified: false,
  })
  devlog(`[launch] rule=cold-signed-in-hidden wasOpenedAtLogin=${wasOpenedAtLogin} window=${opensWindow}`)
  const route = quitting.takeRelaunchRoute()
  if (route !== null) mainWindow.show(route)
  else if (opensWindow) mainWindow.show()
  launchDecisionMade = true

  await sleep(time, CATALOGUE_CHECK_DELAY_MS)
  await (await import('../../mcp/compile-catalogue.ts')).compileCatalogue()
}
