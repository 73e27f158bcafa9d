import { type Connection, ignoreGone, type ProtocolEvents, type Target } from './connection.ts'

type Attached = ProtocolEvents['Target.attachedToTarget'][0]

const WATCHED = new Set(['page', 'iframe', 'worker', 'shared_worker', 'service_worker'])

/** Prepares every page and worker of a browser before it runs. */
export async function watchTargets(
  connection: Connection,
  { prepare, pagesOpenWindows }: { prepare: (target: Target) => Promise<unknown>; pagesOpenWindows: boolean },
): Promise<void> {
  const admit = async ({ sessionId, targetInfo, waitingForDebugger }: Attached) => {
    const target = connection.target(sessionId)
    if (targetInfo.openerId && targetInfo.type === 'page' && !pagesOpenWindows) {
      await refuse(connection, target, targetInfo.targetId)
    } else if (waitingForDebugger) {
      if (WATCHED.has(targetInfo.type)) await Promise.all([watch(target), prepare(target)])
      await target.send('Runtime.runIfWaitingForDebugger')
    }
  }
  const watch = (target: Target) => {
    target.on('Target.attachedToTarget', attached => void admit(attached).catch(ignoreGone))
    return target.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true })
  }
  // Without this, the browser doesn't report crashes.
  await connection.browser.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] })
  await watch(connection.browser)
}

/**
 * Closes a window that a page opened by itself, before it asks a server for anything: a link that works only once must
 * not be used up. The window cannot close while it waits to start, so it starts with its first request held.
 */
async function refuse({ browser }: Connection, target: Target, targetId: string) {
  target.send('Fetch.enable', {}).catch(ignoreGone)
  target.send('Runtime.runIfWaitingForDebugger').catch(ignoreGone)
  await browser.send('Target.closeTarget', { targetId })
}
