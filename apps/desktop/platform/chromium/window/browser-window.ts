import type { WindowOptions } from '../../desktop-shell.ts'
import type { Browser } from '../browser/launch.ts'
import { type OpenPage, openPage } from '../browser/open-page.ts'

/** What the browser's own bar takes from a window's height. */
const BAR_HEIGHT = 87

export type Shape = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

export interface BrowserWindow extends OpenPage {
  shape(): Promise<Shape>
  /** Any shape can follow any other. */
  reshape(shape: Shape): Promise<void>
  focus(): Promise<void>
  close(): Promise<void>
}

/** Opens a page in a window of the browser, whose page has the size that the options ask for. */
export async function openBrowserWindow(connection: Browser, options: WindowOptions): Promise<BrowserWindow> {
  const { width, height, position } = options
  const { browser } = connection
  const page = await openPage(connection, {
    width,
    height: height + BAR_HEIGHT,
    ...(position && { left: position.x, top: position.y }),
  })
  const { targetId, target } = page
  const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId })
  const setShape = (windowState: Shape) =>
    browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
  return {
    ...page,
    shape: async () => (await browser.send('Browser.getWindowBounds', { windowId })).bounds.windowState ?? 'normal',
    async reshape(shape) {
      await setShape('normal')
      if (shape !== 'normal') await setShape(shape)
    },
    focus: () => target.send('Page.bringToFront'),
    close: async () => void (await browser.send('Target.closeTarget', { targetId })),
  }
}
