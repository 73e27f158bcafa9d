import { composeSessions, minimizeCompose } from '../../compose/compose-sessions.ts'

/** Minimises the mail whose window lies over the reply: its "Send" would be taken for the one that it hides. */
export function uncoverDock(dock: Element): void {
  const open = composeSessions().find(({ phase }) => phase === 'open')
  const window = [...document.querySelectorAll('[data-compose-layout]')].find(each => each.checkVisibility())
  if (!open || !window) return
  const [covered, covering] = [dock.getBoundingClientRect(), window.getBoundingClientRect()]
  // The window stands in the lower right corner.
  if (covering.left < covered.right && covering.top < covered.bottom) minimizeCompose(open.id)
}
