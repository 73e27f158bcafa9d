/*
 * Creates the shell's windows and keeps the set of those still open. `create` finds the session
 * for the page's partition, builds the content, wraps a window around it, and announces the
 * content before returning the window.
 */
import { join } from 'node:path'
import type { ShellWindow, ShellWindows, WebContent } from '../../desktop-shell.ts'
import type { MessageRegistry } from '../../message-registry.ts'
import { createShellEvent } from '../../shell-event.ts'
import type { Addresses } from '../addresses.ts'
import type { ChromiumSession } from '../session/chromium-session.ts'
import { createChromiumWindow } from './chromium-window.ts'
import { createWebContent } from './web-content.ts'

export function createChromiumWindows(around: {
  session: (partition: string) => ChromiumSession
  messages: MessageRegistry
  addresses: Addresses
  bridgeDirectory: string
  onAllClosed: () => void
}): ShellWindows {
  const { messages, addresses } = around
  const windows = new Set<ShellWindow>()
  const onContentCreated = createShellEvent<WebContent>()
  let lastId = 0
  return {
    declareScheme: scheme => addresses.declare(scheme),
    create(options) {
      // Ids start at 1 and are not reused after a window closes. A window and its content share
      // one.
      const id = ++lastId
      const { partition, bridge } = options.page
      const session = around.session(partition)
      const bridgePath = bridge === undefined ? null : join(around.bridgeDirectory, `${bridge}.js`)
      // The content comes first, because the window puts its own `capturePng` into it and
      // subscribes to its events.
      const content = createWebContent({ id, session, messages, addresses, bridge: bridgePath })
      const window = createChromiumWindow(options, { id, content, session })
      windows.add(window)
      window.onClosed(() => {
        // Removed before the size is checked, so that closing the last window counts as none left.
        // This can happen again if windows are created later.
        windows.delete(window)
        if (windows.size === 0) around.onAllClosed()
      })
      onContentCreated.fire(content)
      return window
    },
    all: () => [...windows],
    onContentCreated,
  }
}
