import { originalSource } from '../inline-images.ts'
import { isPainted, rgba } from '../painting/colors.ts'
import { boxesOf, hasArea, isProse, textNodes } from '../text-nodes.ts'

export const LOOK_FRAME_WIDTH = 760
const NODE_CHECK_INTERVAL = 64
const SMALL_IMAGE = 120

export type DesignReason =
  | 'display type'
  | 'painted block'
  | 'painted button'
  | 'background image'
  | 'large image'
  | 'image only'
  | 'fixed-width layout table'
  | 'nested layout tables'
  | 'centred column'

/** Work that can be paused at each `yield`. */
export type Steps<Result> = Generator<void, Result>

/** A visible piece of text. */
interface Passage {
  parent: HTMLElement
  length: number
}

/** The width in pixels that the markup asks for; NaN for none and for a percentage. */
function declaredWidth(element: HTMLElement): number {
  const width = element.style.width || element.getAttribute('width') || ''
  return width.includes('%') ? NaN : Number.parseFloat(width)
}

function tablesAround(element: Element): HTMLElement[] {
  const tables = []
  for (let table = element.closest('table'); table; table = table.parentElement?.closest('table') ?? null) {
    tables.push(table)
  }
  return tables
}

function paintReason(element: HTMLElement): DesignReason | null {
  const box = element.getBoundingClientRect()
  const style = getComputedStyle(element)
  if (!hasArea(box) || style.visibility === 'hidden') return null
  if (isPainted(rgba(style.backgroundColor))) {
    if (element.localName === 'body' || (box.width >= LOOK_FRAME_WIDTH / 4 && box.height >= 24)) return 'painted block'
    if (element.closest('a') && box.width >= 60 && box.height >= 24) return 'painted button'
  }
  return style.backgroundImage !== 'none' && box.width >= 40 && box.height >= 40 ? 'background image' : null
}

function imageReason(doc: Document, characters: number): DesignReason | null {
  const widths = [...doc.images].filter(originalSource).map(declaredWidth)
  if (widths.some(width => width >= 300)) return 'large image'
  const hasSizeableImage = widths.some(width => !(width > 0 && width < SMALL_IMAGE))
  return hasSizeableImage && characters < 40 ? 'image only' : null
}

function isCentredColumn(element: Element): boolean {
  const { left, right, width } = element.getBoundingClientRect()
  const isColumn = width >= 280 && width < LOOK_FRAME_WIDTH * 0.9 && left >= 16
  return isColumn && Math.abs(left - (LOOK_FRAME_WIDTH - right)) <= 4 && !element.closest('blockquote')
}

/** Returns the first sign of design in a laid-out mail, or null. Throws when the layout can't tell. */
export function* designSteps(doc: Document, isOverBudget: () => boolean): Steps<DesignReason | null> {
  const { body } = doc
  if (!doc.defaultView || body.getBoundingClientRect().width === 0) throw new Error('no layout')
  if (isOverBudget()) throw new Error('out of budget')

  let visited = 0
  function* visit(): Steps<void> {
    if (++visited % NODE_CHECK_INTERVAL !== 0) return
    if (isOverBudget()) throw new Error('out of budget')
    yield
  }

  const range = doc.createRange()
  const passages: Passage[] = []
  const characters = { all: 0, nested: 0, fixed: 0 }
  for (const node of textNodes(body)) {
    yield* visit()
    const parent = node.parentElement
    if (!parent || !isProse(node) || boxesOf(node, range).length === 0) continue
    const { length } = node.data.trim()
    if (length >= 8 && Number.parseFloat(getComputedStyle(parent).fontSize) >= 22) return 'display type'
    const tables = tablesAround(parent)
    characters.all += length
    if (tables.length > 1) characters.nested += length
    if (tables.some(table => declaredWidth(table) >= 480)) characters.fixed += length
    passages.push({ parent, length })
  }

  for (const element of [body, ...body.querySelectorAll<HTMLElement>('*')]) {
    yield* visit()
    const reason = paintReason(element)
    if (reason) return reason
  }

  if (characters.all === 0 && doc.images.length === 0 && body.textContent.trim()) throw new Error('text without layout')
  const reason = imageReason(doc, characters.all)
  if (reason || characters.all === 0) return reason
  if (characters.fixed / characters.all >= 0.5) return 'fixed-width layout table'
  if (characters.nested / characters.all >= 0.5) return 'nested layout tables'

  const held = new Map<Element, number>()
  for (const { parent, length } of passages) {
    yield* visit()
    for (let element: Element | null = parent; element && element !== body; element = element.parentElement) {
      held.set(element, (held.get(element) ?? 0) + length)
    }
  }
  const hasColumn = [...held].some(([element, length]) => length >= characters.all * 0.6 && isCentredColumn(element))
  return hasColumn ? 'centred column' : null
}
