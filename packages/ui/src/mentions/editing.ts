import { TRIGGER_CHAR } from './mention-value.ts'
import { buildPillElement, isMentionPill, type MentionToken } from './pill-element.ts'
import { extractValue, showLastLine, textWithBreaks } from './surface.ts'

// What keys do to the editor's document.

/** Keeps the caret out of the pill. */
const TRAILING_SPACE = '\u00a0'

/** The caret or selection; null when it is elsewhere. */
export function selectedRange(editor: HTMLElement): Range | null {
  const selection = getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null
  return range && editor.contains(range.startContainer) ? range : null
}

/**
 * Whether the caret stands right behind a word: a "@" belongs to an address there, such as "ann@firm.example". Only plain
 * letters count. Chinese and Japanese have no space before a mention.
 */
export function isBehindWord(editor: HTMLElement): boolean {
  const range = selectedRange(editor)
  const before = range && textBefore(range)
  return before !== null && /\w$/.test(before.text.data.slice(0, before.end))
}

/** What is selected. The browser would leave out the mentions, which can't be selected by themselves. */
export function selectedText(editor: HTMLElement): string {
  const range = selectedRange(editor)
  if (!range || range.collapsed) return ''
  const copy = document.createElement('div')
  copy.append(range.cloneContents())
  return extractValue(copy).plainText
}

export function deleteSelected(editor: HTMLElement): void {
  insertText(editor, '')
  // In an empty text before a mention, the browser would move the caret behind that.
  editor.normalize()
  const range = selectedRange(editor)
  if (range) getSelection()?.collapse(range.startContainer, range.startOffset)
}

/** Puts text where it was dropped. `from`: what was dragged, if it was in the same editor. */
export function moveText(editor: HTMLElement, text: string, to: CaretPosition, from: Range | null): void {
  getSelection()?.collapse(to.offsetNode, to.offset)
  from?.deleteContents()
  insertText(editor, text)
}

/** Puts text in the place of the selection, and the caret behind it. */
export function insertText(editor: HTMLElement, text: string): void {
  const range = selectedRange(editor)
  if (!range) return
  range.deleteContents()
  const nodes = textWithBreaks(text)
  for (const node of nodes) {
    range.insertNode(node)
    range.setStartAfter(node)
  }
  showLastLine(editor)
  const last = nodes.at(-1)
  if (last) placeCaretAfter(last)
}

/** Puts the mention where the range begins, in the place of a "@" that stands there already. */
export function insertMention(editor: HTMLElement, at: Range, token: MentionToken): void {
  const trigger = findTriggerRangeBefore(at)
  trigger?.deleteContents()
  const place = trigger ?? at.cloneRange()
  place.collapse(true)
  const space = document.createTextNode(TRAILING_SPACE)
  const inserted = document.createDocumentFragment()
  inserted.append(buildPillElement(token), space)
  place.insertNode(inserted)
  editor.focus()
  placeCaretAfter(space)
}

const indexOf = (node: Node) => [...(node.parentNode?.childNodes ?? [])].indexOf(node as ChildNode)

export const placeCaretBefore = (node: Node): void => void getSelection()?.collapse(node.parentNode, indexOf(node))

export function placeCaretAfter(node: Node): void {
  if (node instanceof Text) getSelection()?.collapse(node, node.length)
  else getSelection()?.collapse(node.parentNode, indexOf(node) + 1)
}

/** At the start of a line the browser finds no place before a mention. */
export function moveToLineStart(editor: HTMLElement): void {
  getSelection()?.modify('move', 'backward', 'lineboundary')
  const range = selectedRange(editor)
  const before = range && nodeBefore(range)
  if (!isMentionPill(before) || (before.previousSibling && !(before.previousSibling instanceof HTMLBRElement))) return
  placeCaretBefore(before)
}

/** Nor does it find the end of the line from there. */
export function leaveLineStart(editor: HTMLElement, isSelecting: boolean): void {
  const selection = getSelection()
  if (selection?.focusNode !== editor || !isMentionPill(editor.childNodes[selection.focusOffset])) return
  selection[isSelecting ? 'extend' : 'collapse'](editor, selection.focusOffset + 1)
}

/** The text in or behind which the range begins, and where. */
function textBefore({ startContainer, startOffset }: Range): { text: Text; end: number } | null {
  const text = startContainer instanceof Text ? startContainer : startContainer.childNodes[startOffset - 1]
  return text instanceof Text ? { text, end: text === startContainer ? startOffset : text.length } : null
}

/** A "@" right before the range, which came by a paste or another way of typing. */
function findTriggerRangeBefore(range: Range): Range | null {
  const before = textBefore(range)
  if (before?.text.data[before.end - 1] !== TRIGGER_CHAR) return null
  const trigger = document.createRange()
  trigger.setStart(before.text, before.end - 1)
  trigger.setEnd(before.text, before.end)
  return trigger
}

/** What stands before the text, or the place between two nodes, in which the range begins. */
const nodeBefore = ({ startContainer, startOffset }: Range): Node | null | undefined =>
  startContainer instanceof Text ? startContainer.previousSibling : startContainer.childNodes[startOffset - 1]

/** Joins two lines of which the second begins with a mention. The browser would remove that too. */
export function joinLineAtPill(editor: HTMLElement, isForward: boolean): boolean {
  const range = selectedRange(editor)
  if (!range?.collapsed) return false
  const { startContainer: at, startOffset: offset } = range
  const next = at instanceof Text ? (offset === at.length ? at.nextSibling : null) : at.childNodes[offset]
  const lineBreak = isForward ? next : next?.previousSibling
  if (!(lineBreak instanceof HTMLBRElement) || !isMentionPill(lineBreak.nextSibling)) return false
  lineBreak.remove()
  return true
}

/** Removes the pill that the caret stands behind, with its space. False when there is none. */
export function backspaceAtPill(editor: HTMLElement): boolean {
  const range = selectedRange(editor)
  if (!range?.collapsed) return false
  const { startContainer, startOffset } = range
  const isText = startContainer instanceof Text
  if (isText && startOffset > 1) return false
  const before = nodeBefore(range)
  if (!isMentionPill(before)) return false
  if (isText && startOffset === 1) {
    if (startContainer.data[0] !== TRAILING_SPACE) return false
    startContainer.deleteData(0, 1)
  }
  before.remove()
  return true
}
