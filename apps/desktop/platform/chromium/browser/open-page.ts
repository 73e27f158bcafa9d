import type { Connection, Target } from './connection.ts'

export interface OpenPage {
  targetId: string
  target: Target
  /** Settles when the process that shows the page has crashed. */
  crashed: Promise<{ reason: string; exitCode: number }>
}

/** Opens a page in a window of its own. */
export async function openPage(
  { browser, target }: Connection,
  place: { width?: number; height?: number; left?: number; top?: number } = {},
): Promise<OpenPage> {
  const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank', newWindow: true, ...place })
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
  const crashed = new Promise<Awaited<OpenPage['crashed']>>(resolve => {
    browser.on('Target.targetCrashed', ({ targetId: crashedId, status, errorCode }) => {
      if (crashedId === targetId) resolve({ reason: status, exitCode: errorCode })
    })
  })
  return { targetId, target: target(sessionId), crashed }
}
