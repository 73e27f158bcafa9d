import type { Time } from '@zenqo/contracts/time.ts'
import type { ShellSystem, ShellWindow } from '../../../platform/desktop-shell.ts'
import { wouldLoseInput } from '../updates/unsaved-input.ts'
import type { MainWindow } from './main-window.ts'

const COPY = {
  title: 'Discard unsaved changes?',
  detail: "What you haven't saved or sent will be lost.",
  confirmLabel: 'Discard',
  cancelLabel: 'Keep editing',
}

/** Asks the user when the page vetoes its close or reload. A quit is never held. */
export function askBeforeUnload(
  window: ShellWindow,
  { system, isQuitting }: { system: Pick<ShellSystem, 'confirm'>; isQuitting: () => boolean },
) {
  window.content.onUnloadVetoed(event => {
    if (!isQuitting() && !system.confirm({ ...COPY, parent: window })) event.preventDefault()
  })
}

/** Asks the same before an update that the user has chosen. Resolves with whether the application can restart. */
export async function askBeforeUpdate(
  mainWindow: Pick<MainWindow, 'current' | 'show'>,
  { system, time }: { system: Pick<ShellSystem, 'confirm'>; time: Time },
): Promise<boolean> {
  if (!(await wouldLoseInput(mainWindow.current, time))) return true
  // The question lies over its window, which may be minimised.
  mainWindow.show()
  const parent = mainWindow.current
  return parent === null || system.confirm({ ...COPY, parent })
}
