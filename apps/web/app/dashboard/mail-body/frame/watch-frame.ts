import type { Time, Timer } from '@zenqo/contracts/time.ts'
import type { MailLook } from '../mail-look.ts'
import { fitBodyToColumn } from './fit-body.ts'
import { clickedMailto, forwardKey, linkAt } from './frame-input.ts'

export const MIN_INLINE_HEIGHT = 60
/** Late images and fonts can widen a body without changing its height. */
const WIDTH_CHECKS_MS = [0, 50, 200, 600, 1500, 4000, 10_000]
const NARROW_FRAME = 480
/** After this time a click is no longer the first one of a double click, which selects a word. */
const DOUBLE_CLICK_MS = 500

export interface FrameLayout {
  width: number
  height: number
  /** Whether every image has loaded or failed. */
  isSettled: boolean
}

/** Why a frame is measured: "resize" must be applied before the next paint, "overdue" even without a height. */
export type MeasureCause = 'content' | 'resize' | 'overdue'

export interface FrameWatchOptions {
  look: MailLook
  time: Time
  onLayout: (layout: FrameLayout, cause: MeasureCause) => void
  /** Returns whether it handled the link. */
  onMailto: (url: URL) => boolean
}

function edgeFor(look: MailLook, width: number): number {
  if (look === 'text') return 0
  return width <= NARROW_FRAME ? 16 : 24
}

/** Follows the document that was written into a frame, and measures it whenever its size may have changed. */
export function watchFrame(frame: HTMLIFrameElement, doc: Document, options: FrameWatchOptions) {
  const { look, time, onLayout, onMailto } = options
  const { body, documentElement: root } = doc
  const bodyHeight = () => body.getBoundingClientRect().height
  let last = { width: -1, bodyHeight: -1, scrollWidth: -1 }
  let animationFrame = 0

  function measure(cause: MeasureCause) {
    const width = frame.clientWidth
    const edge = edgeFor(look, width)
    // At its shown height, a mail with `min-height: 100vh` and padding would grow with every measurement.
    const shownHeight = frame.style.height
    frame.style.height = `${MIN_INLINE_HEIGHT}px`
    const height = fitBodyToColumn(body, root, width, edge, look === 'light' ? edge : 0)
    frame.style.height = shownHeight
    last = { width, bodyHeight: bodyHeight(), scrollWidth: body.scrollWidth }
    onLayout({ width, height, isSettled: [...doc.images].every(image => image.complete) }, cause)
  }

  function measureSoon() {
    animationFrame ||= requestAnimationFrame(() => {
      animationFrame = 0
      measure('content')
    })
  }

  const checkWidth = () => body.scrollWidth !== last.scrollWidth && measureSoon()
  // The last image settles the height, even if it changes no size.
  const handleImage = () => ([...doc.images].every(image => image.complete) ? measureSoon() : checkWidth())

  let focusTimer: Timer | undefined
  /**
   * Tells the page that the user has clicked into the mail, so that the next "r" answers this one: the browser reports
   * no focus when it moves into a frame. A user who has selected words may go on to answer the newest mail.
   */
  function reportFocus() {
    focusTimer?.cancel()
    focusTimer = undefined
    const hasSelectedText = doc.getSelection()?.isCollapsed === false
    if (!hasSelectedText) frame.dispatchEvent(new FocusEvent('focusin', { bubbles: true }))
  }

  function handleClick(event: MouseEvent) {
    const url = clickedMailto(event)
    if (url && onMailto(url)) event.preventDefault()
    focusTimer?.cancel()
    // Not for a link: a user who comes back from it may answer the newest mail, too.
    focusTimer = linkAt(event) ? undefined : time.after(DOUBLE_CLICK_MS, reportFocus)
  }

  function handleKey(event: KeyboardEvent) {
    // Other keys, such as "PageDown", must keep what the browser does.
    const isLetter = event.key.length === 1 && !event.metaKey && !event.ctrlKey
    if (!focusTimer || !isLetter) return forwardKey(event, frame)
    // The key is for the mail that was clicked a moment ago, so that mail's focus is reported first.
    reportFocus()
    event.preventDefault()
    queueMicrotask(() => forwardKey(event, frame))
  }

  const controller = new AbortController()
  const { signal } = controller
  doc.addEventListener('click', handleClick, { signal })
  doc.addEventListener('keydown', handleKey, { signal })
  doc.addEventListener('load', handleImage, { signal, capture: true })
  doc.addEventListener('error', handleImage, { signal, capture: true })

  const bodyObserver = new ResizeObserver(() => Math.abs(bodyHeight() - last.bodyHeight) >= 1 && measureSoon())
  bodyObserver.observe(body)
  const frameObserver = new ResizeObserver(() => {
    if (frame.clientWidth === last.width) return
    // The new height resizes the observed frame, which the browser would report as an observer loop.
    frameObserver.unobserve(frame)
    measure('resize')
    requestAnimationFrame(() => signal.aborted || frameObserver.observe(frame))
  })
  frameObserver.observe(frame)
  const timers = WIDTH_CHECKS_MS.map(delayMs => time.after(delayMs, checkWidth))

  return {
    measure,
    stop() {
      controller.abort()
      bodyObserver.disconnect()
      frameObserver.disconnect()
      cancelAnimationFrame(animationFrame)
      focusTimer?.cancel()
      for (const timer of timers) timer.cancel()
    },
  }
}
