import type { Unlisten, WebContent } from '../../../platform/desktop-shell.ts'

/**
 * Calls `work` once the document that the page shows now is replaced or gone. A route change inside it is neither, and
 * so is a navigation that leads nowhere, such as a link to a mail address.
 */
export function whenDocumentGone(content: WebContent, work: () => void): Unlisten {
  let isLeaving = false
  const stops = [
    content.onNavigationStarted(({ isMainFrame, isSameDocument }) => {
      if (isMainFrame && !isSameDocument) isLeaving = true
    }),
    content.onDomReady(() => {
      if (isLeaving) end()
    }),
    content.onProcessGone(end),
    content.onDestroyed(end),
  ]
  const stop = () => stops.forEach(unlisten => unlisten())
  function end() {
    stop()
    work()
  }
  return stop
}
