import type { Target } from '../browser/connection.ts'

/** The frames of a page and what each shows now. */
export interface Frames {
  /** Empty when the frame is gone. */
  url(frameId: string): string
}

export function trackFrames(target: Target): Frames {
  const urls = new Map<string, string>()
  target.on('Page.frameNavigated', ({ frame }) => urls.set(frame.id, frame.url + (frame.urlFragment ?? '')))
  target.on('Page.navigatedWithinDocument', ({ frameId, url }) => urls.set(frameId, url))
  target.on('Page.frameDetached', ({ frameId, reason }) => reason === 'remove' && urls.delete(frameId))
  return { url: frameId => urls.get(frameId) ?? '' }
}
