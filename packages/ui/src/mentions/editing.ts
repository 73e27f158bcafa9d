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

function placeCaretAfter(node: Node): void {
  if (node instanceof Text) getSelection()?.collapse(node, node.length)
  else getSelection()?.collapse(node.parentNode, indexOf(node) + 1)
}

/** What stands right before a place: the text that it is in, if it isn't at its start. */
const nodeBefore = (node: Node, offset: number): Node | null | undefined =>
  node instanceof Text ? (offset > 0 ? node : node.previousSibling) : node.childNodes[offset - 1]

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

/** A triple click selects a line with its break. What is typed over that would run into the next line. */
export function leaveLineBreak(editor: HTMLElement): void {
  const range = selectedRange(editor)
  const last = range && nodeBefore(range.endContainer, range.endOffset)
  if (!range || range.collapsed || !(last instanceof HTMLBRElement)) return
  getSelection()?.setBaseAndExtent(range.startContainer, range.startOffset, editor, indexOf(last))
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

/** Removes the pill and its space at once, if the caret stands right behind that. */
export function backspaceAtPill(editor: HTMLElement): boolean {
  const range = selectedRange(editor)
  const text = range?.startContainer
  const pill = text?.previousSibling
  if (!range?.collapsed || range.startOffset !== 1 || !(text instanceof Text)) return false
  if (text.data[0] !== TRAILING_SPACE || !isMentionPill(pill)) return false
  text.deleteData(0, 1)
  pill.remove()
  return true
}
