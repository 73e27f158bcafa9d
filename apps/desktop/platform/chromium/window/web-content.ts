/*
 * Connects the host's view of a web page with a real browser target. `attach` takes over an opened
 * page, wiring frames, documents, navigation guard, console and bridge together, and the other
 * methods await that result before they touch the target. Messages from the page arrive in
 * `handleMessage`, which passes them to the message registry, the permission check, the guard or
 * the events that the window listens to. Addresses are kept in the browser's form towards the
 * target and in the host's form towards the host.
 */
import { readFileSync } from 'node:fs'
import type { WebContent } from '../../desktop-shell.ts'
import type { MessageRegistry } from '../../message-registry.ts'
import { createShellEvent, type ShellEvent } from '../../shell-event.ts'
import type { Simulated } from '../../simulated/simulated.ts'
import { createContentEvents } from '../../simulated/window-events.ts'
import type { Addresses } from '../addresses.ts'
import { ignoreGone, type Target } from '../browser/connection.ts'
import type { OpenPage } from '../browser/open-page.ts'
import { hostWire } from '../page/page-scripts.ts'
import type { FromPage } from '../page/page-words.ts'
import type { ChromiumSession } from '../session/chromium-session.ts'
import { readConsole } from './console-lines.ts'
import { type Documents, followDocuments } from './documents.ts'
import { trackFrames } from './frames.ts'
import { guardNavigation, type NavigationGuard } from './guard-navigation.ts'
import { type JoinedPage, joinPage, type PageVoice } from './join-page.ts'
import { askPermission } from './permissions.ts'

export interface ContentSurroundings {
  id: number
  session: ChromiumSession
  messages: MessageRegistry
  addresses: Addresses
  /** Path of the bridge script. */
  bridge: string | null
}

export interface ChromiumContent extends Simulated<WebContent> {
  /** Takes a page over. Whatever is asked of the content before then waits for it. */
  attach(page: Promise<OpenPage>): Promise<void>
  load(url: string): Promise<void>
  onPainted: ShellEvent<void>
  onWindowChanged: ShellEvent<void>
}

/**
 * Handed out as a whole once every part is ready, so no caller can load a page before its guard
 * and scripts are in place.
 */
interface Attached {
  target: Target
  joined: JoinedPage
  documents: Documents
  guard: NavigationGuard
}

export function createWebContent({ id, session, messages, addresses, bridge }: ContentSurroundings): ChromiumContent {
  let attached: Promise<Attached> = new Promise(() => {})
  // A later handler replaces an earlier one, and requests for new windows are dropped while it is
  // null.
  let newWindowHandler: ((request: { url: string }) => void) | null = null
  /** Does something with the page, unless it closes meanwhile. */
  const withPage = (work: (page: Attached) => unknown) => void attached.then(work).catch(ignoreGone)

  // The target's id also serves as the main frame's id, since Chromium gives a page target and its
  // main frame the same one.
  async function takeOver({ targetId: mainFrameId, target, onCrashed }: OpenPage): Promise<Attached> {
    // Comes before the listeners below, which read the main frame's address from this map and need
    // it updated by the same event first.
    const frames = trackFrames(target)
    const around = { mainFrameId, addresses }
    const onMessage = (word: FromPage, voice: PageVoice) =>
      handleMessage(word, voice, frames.url(voice.frameId), mainFrameId)

    target.on('Page.frameNavigated', () => (content.url = addresses.toHost(frames.url(mainFrameId))))
    target.on('Page.navigatedWithinDocument', () => (content.url = addresses.toHost(frames.url(mainFrameId))))
    target.on('Page.windowOpen', ({ url }) => newWindowHandler?.({ url: addresses.toHost(url) }))
    onCrashed(gone => void content.onProcessGone.fire(gone))

    // Each of these functions registers its listeners before its first await, so they are all in
    // place when `Page.enable` goes out.
    const [joined, documents, guard] = await Promise.all([
      joinPage(target, { mainFrameId, bridge: readBridge(), largePayloads: session.largePayloads, onMessage }),
      followDocuments(target, { ...around, events: content, onPainted: () => void content.onPainted.fire() }),
      guardNavigation(target, { ...around, onWillNavigate: content.onWillNavigate }),
      readConsole(target, line => void content.onConsoleLine.fire({ ...line, source: addresses.toHost(line.source) })),
      target.send('Page.enable'),
    ])
    return { target, joined, documents, guard }
  }

  // Read again for each page taken over. A file that cannot be read is reported through
  // `onBridgeFailed`, and the page then opens without a bridge script instead of failing the whole
  // takeover.
  function readBridge(): string | null {
    if (!bridge) return null
    try {
      return readFileSync(bridge, 'utf8')
    } catch (error) {
      content.onBridgeFailed.fire({ script: bridge, error: error as Error })
      return null
    }
  }

  function handleMessage(word: FromPage, { frameId, answer }: PageVoice, frameUrl: string, mainFrameId: string): void {
    const sender = { frameUrl: addresses.toHost(frameUrl), content }
    // Turns the outcome of a promise into one word with the asker's id. If request 7 rejects with
    // `new Error('no')`, the page gets a failure with id 7 and the message `no`; the stack stays
    // behind.
    const reply = async (id: number, value: Promise<unknown>) => {
      try {
        answer({ kind: 'answer', id, value: await value })
      } catch (error) {
        answer({ kind: 'failure', id, message: error instanceof Error ? error.message : String(error) })
      }
    }
    switch (word.kind) {
      case 'invoke':
        return void reply(word.id, messages.invoke(sender, word.channel, ...word.values))
      case 'send':
        return messages.send(sender, word.channel, ...word.values)
      case 'permission': {
        // Keeps the frame's address in the browser's form, unlike `sender`, because the permission
        // is granted in the browser for that origin.
        const asking = { ...word, content, frameUrl, isMainFrame: frameId === mainFrameId }
        return void reply(word.id, askPermission(asking, session, addresses))
      }
      case 'open-window':
        // The second way to the same handler, next to the `Page.windowOpen` event.
        return newWindowHandler?.({ url: addresses.toHost(word.url) })
      case 'navigate':
        // The guard asks the host first and navigates only if the host does not hold it back and
        // the browser can show the address.
        return withPage(({ guard }) => guard.consider(word.url))
      case 'window-changed':
        return void content.onWindowChanged.fire()
      case 'bridge-failed':
        return void content.onBridgeFailed.fire({ script: bridge!, error: new Error(word.message) })
    }
  }

  const content: ChromiumContent = {
    id,
    url: '',
    session,
    isDestroyed: false,
    async attach(page) {
      // Replaced at once, before the page has opened, so whatever is asked from here on waits for
      // this page. It happens again when the window gets a new page in place of a closed one.
      attached = page.then(takeOver)
      await attached
    },
    async load(url) {
      const { documents, guard } = await attached
      const browserUrl = addresses.toBrowser(url)
      // Has to precede the load: the guard lets one main frame request for this address pass, and
      // would otherwise ask the host about its own navigation.
      guard.expect(browserUrl)
      await documents.load(browserUrl)
    },
    send(channel, value) {
      if (content.isDestroyed) throw new Error('The page is gone')
      // Packed right away and not when the page is ready, so an error in packing reaches the
      // caller instead of the promise that `withPage` handles.
      const packed = hostWire.pack({ kind: 'push', channel, value })
      withPage(({ joined }) => joined.post(packed))
    },
    async runScript(source) {
      const { target } = await attached
      // A promise is awaited and its value copied out, so `Promise.resolve(2)` gives 2. A thrown
      // `Error` is described with its stack, while a thrown string has no description and leaves
      // only the general text.
      const { result, exceptionDetails } = await target.send('Runtime.evaluate', {
        expression: source,
        awaitPromise: true,
        returnByValue: true,
      })
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
      return result.value
    },
    // The window replaces this, since only it can make itself visible for the picture.
    capturePng: () => Promise.reject(new Error('This page has no window')),
    reloadIgnoringCache: () =>
      withPage(({ target, guard }) => {
        // A reload requests the document again, so it must be announced to the guard just like a
        // load.
        guard.expect(addresses.toBrowser(content.url))
        return target.send('Page.reload', { ignoreCache: true })
      }),
    setNewWindowHandler: handler => void (newWindowHandler = handler),
    onPainted: createShellEvent(),
    onWindowChanged: createShellEvent(),
    ...createContentEvents(),
  }
  return content
}
