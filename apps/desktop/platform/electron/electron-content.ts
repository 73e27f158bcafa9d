/*
 * Wraps one Electron `WebContents` as the `WebContent` that the host works with. Electron's events
 * are forwarded to shell events, with their details cut down to the fields that the interface
 * names. Where a listener may hold an event, the result of `fire` decides whether Electron's own
 * `preventDefault` is called. The returned object reads its state from the wrapped contents, so it
 * has to cope with contents that are already destroyed.
 */
import type { WebContents } from 'electron'
import type { Holdable, Listen, ShellSession, WebContent } from '../desktop-shell.ts'
import { createShellEvent } from '../shell-event.ts'

/** What a listener of this event gets. */
type EventOf<Name extends keyof WebContent> = WebContent[Name] extends Listen<infer Event> ? Event : never

export function createElectronContent(contents: WebContents, session: ShellSession): WebContent {
  const onWillNavigate = createShellEvent<EventOf<'onWillNavigate'>>()
  const onWillAttachGuest = createShellEvent<Holdable>()
  const onUnloadVetoed = createShellEvent<Holdable>()
  const onNavigationStarted = createShellEvent<EventOf<'onNavigationStarted'>>()
  const onDomReady = createShellEvent<void>()
  const onLoadFinished = createShellEvent<void>()
  const onLoadFailed = createShellEvent<EventOf<'onLoadFailed'>>()
  const onConsoleLine = createShellEvent<EventOf<'onConsoleLine'>>()
  const onProcessGone = createShellEvent<EventOf<'onProcessGone'>>()
  const onBridgeFailed = createShellEvent<EventOf<'onBridgeFailed'>>()
  const onDestroyed = createShellEvent<void>()

  // Unlike `will-navigate`, this event also comes for subframes, hence `isMainFrame`. Electron
  // fires neither for a load that the host starts.
  contents.on('will-frame-navigate', details => {
    const { url, isMainFrame } = details
    if (onWillNavigate.fire({ url, isMainFrame, isRedirect: false })) details.preventDefault()
  })
  // A server's redirect has an event of its own. Both end in `onWillNavigate`, so one listener can
  // hold either and tell them apart by `isRedirect`.
  contents.on('will-redirect', details => {
    const { url, isMainFrame } = details
    if (onWillNavigate.fire({ url, isMainFrame, isRedirect: true })) details.preventDefault()
  })
  contents.on('will-attach-webview', event => onWillAttachGuest.fire() && event.preventDefault())
  // Electron's `preventDefault` overrides the page's veto.
  contents.on('will-prevent-unload', event => onUnloadVetoed.fire() || event.preventDefault())
  contents.on('did-start-navigation', ({ url, isMainFrame, isSameDocument }) =>
    onNavigationStarted.fire({ url, isMainFrame, isSameDocument }),
  )
  contents.on('dom-ready', () => onDomReady.fire())
  contents.on('did-finish-load', () => onLoadFinished.fire())
  contents.on('did-fail-load', (_event, code, description, url, isMainFrame) =>
    onLoadFailed.fire({ code, description, url, isMainFrame }),
  )
  contents.on('console-message', ({ level, message, sourceId, lineNumber }) =>
    onConsoleLine.fire({ level, message, source: sourceId, line: lineNumber }),
  )
  contents.on('render-process-gone', (_event, { reason, exitCode }) => onProcessGone.fire({ reason, exitCode }))
  contents.on('preload-error', (_event, script, error) => onBridgeFailed.fire({ script, error }))
  contents.on('destroyed', () => onDestroyed.fire())

  // Copied while the contents exist, so that the id can still be read after they are destroyed.
  const { id } = contents
  return {
    id,
    // Empty once the contents are destroyed, since asking them for their address would then throw.
    get url() {
      return contents.isDestroyed() ? '' : contents.getURL()
    },
    session,
    get isDestroyed() {
      return contents.isDestroyed()
    },
    send: (channel, value) => contents.send(channel, value),
    runScript: source => contents.executeJavaScript(source),
    // `stayHidden` lets a hidden page be captured without its counting as visible.
    capturePng: async () => (await contents.capturePage(undefined, { stayHidden: true })).toPNG(),
    reloadIgnoringCache: () => contents.reloadIgnoringCache(),
    setNewWindowHandler: handler =>
      contents.setWindowOpenHandler(({ url }) => {
        // The handler only learns the address. Its result is dropped, and Electron is told to deny
        // in every case.
        handler({ url })
        return { action: 'deny' }
      }),
    onWillNavigate,
    onWillAttachGuest,
    onUnloadVetoed,
    onNavigationStarted,
    onDomReady,
    onLoadFinished,
    onLoadFailed,
    onConsoleLine,
    onProcessGone,
    onBridgeFailed,
    onDestroyed,
  }
}
