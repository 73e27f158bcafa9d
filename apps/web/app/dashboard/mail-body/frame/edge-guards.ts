import { NEAR_WHITE, rgba } from '../painting/colors.ts'
import { boxesOf, hasArea, isProse, textNodes } from '../text-nodes.ts'

const NODE_LIMIT = 2000
/** A painted element from this share of the body's width is a band, which may touch the frame's edge. */
const BAND_SHARE = 0.9

const pixels = (length: string) => Number.parseFloat(length) || 0

export function isAuthorBackground(color: string): boolean {
  const [red, green, blue, alpha] = rgba(color)
  return alpha !== 0 && Math.min(red, green, blue) <= NEAR_WHITE
}

function* textBoxes(body: HTMLElement): Generator<DOMRect> {
  const range = body.ownerDocument.createRange()
  for (const node of textNodes(body, NODE_LIMIT)) if (isProse(node)) yield* boxesOf(node, range)
}

/** Pads the body so that no text is closer than `edge` to the left or right. Runs once for a document. */
export function guardSideEdges(body: HTMLElement, frameWidth: number, edge: number): void {
  if (body.dataset['zenqoEdgeGuard']) return
  body.dataset['zenqoEdgeGuard'] = 'true'
  const width = Math.max(frameWidth, body.scrollWidth)
  let gap = Infinity
  for (const box of textBoxes(body)) gap = Math.min(gap, box.left, width - box.right)
  const inset = edge - Math.max(0, gap)
  if (inset <= 0) return
  const { paddingLeft, paddingRight } = getComputedStyle(body)
  body.style.paddingLeft = `${pixels(paddingLeft) + inset}px`
  body.style.paddingRight = `${pixels(paddingRight) + inset}px`
  body.style.boxSizing = 'border-box'
}

function isPaintedElement(element: Element): boolean {
  const { backgroundColor, backgroundImage } = getComputedStyle(element)
  return isAuthorBackground(backgroundColor) || backgroundImage !== 'none'
}

/** How far text and paint stay from the top and the bottom; Infinity at an edge that a band touches. */
function blockGaps(body: HTMLElement, height: number, bandWidth: number, edge: number) {
  const scrollY = body.ownerDocument.defaultView?.scrollY ?? 0
  const gapsOf = (box: DOMRect) => ({ top: box.top + scrollY, bottom: height - box.bottom - scrollY })
  const ink = { top: Infinity, bottom: Infinity }
  const band = { top: false, bottom: false }
  const extendInk = ({ top, bottom }: typeof ink) => {
    ink.top = Math.min(ink.top, top)
    ink.bottom = Math.min(ink.bottom, bottom)
  }

  for (const box of textBoxes(body)) extendInk(gapsOf(box))
  for (const element of [...body.querySelectorAll('*')].slice(0, NODE_LIMIT)) {
    const box = element.getBoundingClientRect()
    const gaps = gapsOf(box)
    const isNearEdge = gaps.top <= edge || gaps.bottom <= edge
    if (!hasArea(box) || !isNearEdge || (element.localName !== 'img' && !isPaintedElement(element))) continue
    extendInk(gaps)
    band.top ||= box.width >= bandWidth && gaps.top <= 1
    band.bottom ||= box.width >= bandWidth && gaps.bottom <= 1
  }
  return { top: band.top ? Infinity : ink.top, bottom: band.bottom ? Infinity : ink.bottom }
}

/** Pads the body so that its content keeps `edge` from the top and the bottom, except for full-width bands. */
export function guardBlockEdges(body: HTMLElement, root: HTMLElement, frameWidth: number, edge: number): void {
  const { dataset, style } = body
  if (dataset['zenqoBlockSeen'] === String(body.scrollHeight)) return
  // Start from the author's own padding, or each run would add to the last.
  dataset['zenqoPadTop'] ??= style.paddingTop
  dataset['zenqoPadBottom'] ??= style.paddingBottom
  style.paddingTop = dataset['zenqoPadTop']
  style.paddingBottom = dataset['zenqoPadBottom']

  const { paddingTop, paddingRight, paddingBottom, paddingLeft } = getComputedStyle(body)
  const height = Math.max(root.getBoundingClientRect().height, body.scrollHeight)
  const bandWidth = BAND_SHARE * (frameWidth - pixels(paddingLeft) - pixels(paddingRight))
  const { top, bottom } = blockGaps(body, height, bandWidth, edge)
  if (top < edge) style.paddingTop = `${pixels(paddingTop) + edge - Math.max(0, top)}px`
  if (bottom < edge) style.paddingBottom = `${pixels(paddingBottom) + edge - Math.max(0, bottom)}px`
  dataset['zenqoBlockSeen'] = String(body.scrollHeight)
}
