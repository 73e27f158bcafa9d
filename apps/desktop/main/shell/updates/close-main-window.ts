import type { Time } from '@zenqo/contracts/time.ts'
import type { ShellWindow } from '../../../platform/desktop-shell.ts'

const CLOSE_TIMEOUT_MS = 5000

/**
 * Closes the window, and waits for the server's answers to what its page sent last: a page that is left releases a mail
 * that it held for Undo. A page or a server that hangs must not hold the quit.
 */
export function closeMainWindow(
  window: ShellWindow | null,
  { whenChangesSettled, time }: { whenChangesSettled: () => Promise<void>; time: Time },
): Promise<void> {
  return new Promise(resolve => {
    const limit = time.after(CLOSE_TIMEOUT_MS, resolve)
    const settle = () =>
      void whenChangesSettled().then(() => {
        limit.cancel()
        resolve()
      })
    if (!window) return settle()
    window.content.onDestroyed(settle)
    window.close()
  })
}
