import type { Listen } from '../../desktop-shell.ts'
import type { Connection, Target } from './connection.ts'

export interface OpenPage {
  targetId: string
  target: Target
  /** The process that shows the page is gone; the next load gives it a new one. */
  onCrashed: Listen<{ reason: string; exitCode: number }>
}

/** Opens a page in a window of its own. */
export async function openPage(
  { browser, target }: Connection,
  place: { width?: number; height?: number; left?: number; top?: number } = {},
): Promise<OpenPage> {
  const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank', newWindow: true, ...place })
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
  const onCrashed: OpenPage['onCrashed'] = listener =>
    browser.on('Target.targetCrashed', ({ targetId: crashedId, status, errorCode }) => {
      if (crashedId === targetId) listener({ reason: status, exitCode: errorCode })
    })
  return { targetId, target: target(sessionId), onCrashed }
}
