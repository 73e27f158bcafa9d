import type { DesktopShell, ShellWindow } from '../../../platform/desktop-shell.ts'

const COPY = {
  title: 'Discard unsaved changes?',
  detail: "Your edits to this section won't be saved.",
  confirmLabel: 'Discard',
  cancelLabel: 'Keep editing',
}

/**
 * Asks the user when the page vetoes its close or reload. A quit or an update is never held: the services are shut down
 * by then, and a veto would leave a dead host.
 */
export function askBeforeUnload(
  window: ShellWindow,
  { process, system, updater }: Pick<DesktopShell, 'process' | 'system' | 'updater'>,
) {
  let isQuitting = false
  const markQuitting = () => void (isQuitting = true)
  const subscriptions = [process.onBeforeQuit(markQuitting), updater.onBeforeQuitForUpdate(markQuitting)]
  window.onClosed(() => subscriptions.forEach(unsubscribe => unsubscribe()))
  window.content.onUnloadVetoed(event => {
    if (!isQuitting && !system.confirm({ ...COPY, parent: window })) event.preventDefault()
  })
}
