import type { Time, Timer } from '@zenqo/contracts/time.ts'
import type { DesktopShell, ShellWindow } from '../../../platform/desktop-shell.ts'
import { isOpen } from './is-open.ts'

/** The system ignores a change that follows another one too soon. */
const SETTLE_MS = 1100

/** Shows the Dock icon while a window is visible or minimised. */
export function createDockController({
  system,
  windows,
  time,
}: {
  system: Pick<DesktopShell['system'], 'showDock' | 'hideDock'>
  windows: Pick<DesktopShell['windows'], 'all'>
  time: Time
}) {
  let lastChangeAt = -Infinity
  let pendingHide: Timer | null = null
  const hasOpenWindows = () => windows.all().some(isOpen)

  function windowOpened() {
    pendingHide?.cancel()
    pendingHide = null
    lastChangeAt = time.monotonic()
    void system.showDock()
  }
  function windowClosed() {
    pendingHide?.cancel()
    pendingHide = null
    if (hasOpenWindows()) return
    pendingHide = time.after(Math.max(0, lastChangeAt + SETTLE_MS - time.monotonic()), () => {
      pendingHide = null
      if (hasOpenWindows()) return
      lastChangeAt = time.monotonic()
      system.hideDock()
    })
  }

  return {
    track(window: ShellWindow) {
      window.onShow(windowOpened)
      window.onHide(windowClosed)
      window.onClosed(windowClosed)
    },
  }
}
