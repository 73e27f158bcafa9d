import { contrastRatio, rgba, type Rgba } from './colors.ts'
import { isProse, textNodes } from '../text-nodes.ts'

const MAX_NODES = 2000
const MIN_CHARS = 3
const MIN_CONTRAST = 2.5
const MAX_FAILING_SHARE = 0.15
const DARK_PAGE: Rgba = [18, 20, 24, 1]

function backgroundBehind(element: Element): Rgba {
  for (let current: Element | null = element; current; current = current.parentElement) {
    const color = rgba(getComputedStyle(current).backgroundColor)
    if (color[3] > 0.9) return color
  }
  return DARK_PAGE
}

/** Whether too much of a laid-out dark document is unreadable, as when a mail darkens its page but not its ink. */
export function failsDarkContrast(doc: Document): boolean {
  let total = 0
  let failing = 0
  for (const node of textNodes(doc.body, MAX_NODES)) {
    const { length } = node.data.trim()
    const parent = node.parentElement
    if (!parent || length < MIN_CHARS || !isProse(node) || parent.getClientRects().length === 0) continue
    const style = getComputedStyle(parent)
    if (style.visibility === 'hidden' || style.opacity === '0') continue
    total += length
    if (contrastRatio(rgba(style.color), backgroundBehind(parent)) < MIN_CONTRAST) failing += length
  }
  return failing > total * MAX_FAILING_SHARE
}
