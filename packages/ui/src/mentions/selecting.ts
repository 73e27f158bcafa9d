import { isMentionPill } from './pill-element.ts'

// The caret and the selection in the editor's document.

/** The caret or selection; null when it is elsewhere. */
export function selectedRange(editor: HTMLElement): Range | null {
  const selection = getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null
  return range && editor.contains(range.startContainer) ? range : null
}

const indexOf = (node: Node) => [...(node.parentNode?.childNodes ?? [])].indexOf(node as ChildNode)

/** Begins a selection at the side of a mention on which the mouse is pressed. The browser would take either side. */
export function selectFrom(pill: HTMLElement, { clientX, shiftKey }: Pick<MouseEvent, 'clientX' | 'shiftKey'>): void {
  const { left, width } = pill.getBoundingClientRect()
  const editor = pill.parentElement!
  const isOnLeft = clientX < left + width / 2
  const place = isOnLeft ? indexOf(pill) : indexOf(pill) + 1
  getSelection()?.[shiftKey ? 'extend' : 'collapse'](editor, place)
  const listeners = new AbortController()
  const { signal } = listeners
  function extend({ clientX, clientY }: MouseEvent) {
    const to = document.caretPositionFromPoint(clientX, clientY)
    if (to && editor.contains(to.offsetNode)) getSelection()?.extend(to.offsetNode, to.offset)
  }
  document.addEventListener('mousemove', extend, { signal })
  document.addEventListener('mouseup', () => listeners.abort(), { signal })
}

/** What stands right before a place: the text that it is in, if it isn't at its start. */
const nodeBefore = (node: Node, offset: number): Node | null | undefined =>
  node instanceof Text ? (offset > 0 ? node : node.previousSibling) : node.childNodes[offset - 1]

const nodeBehind = (node: Node, offset: number): Node | null | undefined =>
  node instanceof Text ? (offset < node.length ? node : node.nextSibling) : node.childNodes[offset]

const beginsLine = (before: Node | null | undefined) => !before || before instanceof HTMLBRElement

/** Whether the selection begins at the start of a line, and more of the line follows it. */
export function isBeforeLine(editor: HTMLElement): boolean {
  const range = selectedRange(editor)
  if (!range || !beginsLine(nodeBefore(range.startContainer, range.startOffset))) return false
  return !beginsLine(nodeBehind(range.endContainer, range.endOffset))
}

/** From the start of a line to that of the one below or above. The browser would pass over a mention there. */
export function moveFromLineStart(editor: HTMLElement, direction: string, isSelecting: boolean): boolean {
  const selection = getSelection()
  const focusBefore = () => nodeBefore(selection?.focusNode ?? editor, selection?.focusOffset ?? 0)
  if (!selection?.anchorNode || !beginsLine(focusBefore())) return false
  const { anchorNode, anchorOffset, focusNode, focusOffset } = selection
  selection.modify(isSelecting ? 'extend' : 'move', direction, 'line')
  const pill = focusBefore()
  if (isMentionPill(pill) && beginsLine(pill.previousSibling)) {
    selection[isSelecting ? 'extend' : 'collapse'](editor, indexOf(pill))
    pill.scrollIntoView({ block: 'nearest' })
    return true
  }
  // Undone and left to the browser, whose own step also scrolls to the caret.
  selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode!, focusOffset)
  return false
}

/** The browser ends the line at a mention, or takes its break too, so that what is typed runs into the next line. */
export function selectLine(editor: HTMLElement, target: Node): void {
  const range = selectedRange(editor)
  let clicked: Node | null | undefined = target
  if (target === editor) {
    clicked = [...editor.childNodes].find(child => range?.intersectsNode(child))
    // To the right of a line that ends in a mention, the caret touches no node.
    clicked ??= range && nodeBefore(range.startContainer, range.startOffset)
  }
  if (!clicked || clicked instanceof HTMLBRElement) return
  let first: Node = clicked
  let last: Node = clicked
  while (!beginsLine(first.previousSibling)) first = first.previousSibling!
  while (!beginsLine(last.nextSibling)) last = last.nextSibling!
  getSelection()?.setBaseAndExtent(editor, indexOf(first), editor, indexOf(last) + 1)
}

/** The neighbour, or the node beyond it where only white space lies between: deleting a word takes that too. */
function skipSpace(neighbour: Node | null | undefined, place: Node, offset: number, isBackward: boolean) {
  if (!(neighbour instanceof Text)) return neighbour
  let rest = neighbour.data
  if (neighbour === place) rest = isBackward ? rest.slice(0, offset) : rest.slice(offset)
  if (rest.trim()) return neighbour
  return isBackward ? neighbour.previousSibling : neighbour.nextSibling
}

/** Extends the selection by a unit. A mention is a word of its own, also right beside another one. */
export function selectBeside(selection: Selection, direction: string, unit: string) {
  const { focusNode: node, focusOffset: offset } = selection
  const isBackward = direction === 'backward'
  const next = node && (isBackward ? nodeBefore(node, offset) : nodeBehind(node, offset))
  const neighbour = unit === 'word' ? skipSpace(next, node!, offset, isBackward) : next
  if (!isMentionPill(neighbour) || unit.endsWith('boundary')) return selection.modify('extend', direction, unit)
  const range = selection.getRangeAt(0)
  if (isBackward) range.setStartBefore(neighbour)
  else range.setEndAfter(neighbour)
}
