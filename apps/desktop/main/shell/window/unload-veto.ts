import type { ShellSystem, ShellWindow } from '../../../platform/desktop-shell.ts'

const COPY = {
  title: 'Discard unsaved changes?',
  detail: "What you haven't saved or sent will be lost.",
  confirmLabel: 'Discard',
  cancelLabel: 'Keep editing',
}

/** Asks the user when the page vetoes its close or reload. A quit or an update is never held. */
export function askBeforeUnload(
  window: ShellWindow,
  { system, isQuitting }: { system: Pick<ShellSystem, 'confirm'>; isQuitting: () => boolean },
) {
  window.content.onUnloadVetoed(event => {
    if (!isQuitting() && !system.confirm({ ...COPY, parent: window })) event.preventDefault()
  })
}
