import { isMentionPill } from './pill-element.ts'

// The caret and the selection in the editor's document.

/** The caret or selection; null when it is elsewhere. */
export function selectedRange(editor: HTMLElement): Range | null {
  const selection = getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null
  return range && editor.contains(range.startContainer) ? range : null
}

const indexOf = (node: Node) => [...(node.parentNode?.childNodes ?? [])].indexOf(node as ChildNode)

export const placeCaretBeside = (node: Node, side: 'before' | 'behind'): void =>
  getSelection()?.collapse(node.parentNode, indexOf(node) + (side === 'behind' ? 1 : 0))

/** What stands right before a place: the text that it is in, if it isn't at its start. */
const nodeBefore = (node: Node, offset: number): Node | null | undefined =>
  node instanceof Text ? (offset > 0 ? node : node.previousSibling) : node.childNodes[offset - 1]

const nodeBehind = (node: Node, offset: number): Node | null | undefined =>
  node instanceof Text ? (offset < node.length ? node : node.nextSibling) : node.childNodes[offset]

const beginsLine = (before: Node | null | undefined) => !before || before instanceof HTMLBRElement

/** From the start of a line to that of the one below or above. The browser would pass over a mention there. */
export function moveFromLineStart(editor: HTMLElement, direction: string, isSelecting: boolean): boolean {
  const selection = getSelection()
  const focusBefore = () => nodeBefore(selection?.focusNode ?? editor, selection?.focusOffset ?? 0)
  if (!selection || !beginsLine(focusBefore())) return false
  selection.modify(isSelecting ? 'extend' : 'move', direction, 'line')
  const pill = focusBefore()
  if (isMentionPill(pill) && beginsLine(pill.previousSibling))
    selection[isSelecting ? 'extend' : 'collapse'](editor, indexOf(pill))
  return true
}

/** The browser ends the line at a mention, or takes its break too, so that what is typed runs into the next line. */
export function selectLine(editor: HTMLElement): void {
  const range = selectedRange(editor)
  const clicked = [...editor.childNodes].find(child => range?.intersectsNode(child))
  if (!clicked || clicked instanceof HTMLBRElement) return
  let first: Node = clicked
  let last: Node = clicked
  while (!beginsLine(first.previousSibling)) first = first.previousSibling!
  while (!beginsLine(last.nextSibling)) last = last.nextSibling!
  getSelection()?.setBaseAndExtent(editor, indexOf(first), editor, indexOf(last) + 1)
}

/** A mention is a word of its own, also right beside another one. */
export function selectBeside(selection: Selection, direction: string, unit: string) {
  const { focusNode: node, focusOffset: offset } = selection
  const neighbour = node && (direction === 'backward' ? nodeBefore(node, offset) : nodeBehind(node, offset))
  if (isMentionPill(neighbour) && !unit.endsWith('boundary')) selection.getRangeAt(0).selectNode(neighbour)
  else selection.modify('extend', direction, unit)
}
