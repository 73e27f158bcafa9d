import { TRIGGER_CHAR } from './mention-value.ts'
import { buildPillElement, isMentionPill, type MentionToken } from './pill-element.ts'
import { showLastLine, textWithBreaks } from './surface.ts'

// What keys do to the editor's document.

/** Keeps the caret out of the pill. */
const TRAILING_SPACE = '\u00a0'

/** The caret or selection; null when it is elsewhere. */
export function selectedRange(editor: HTMLElement): Range | null {
  const selection = getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null
  return range && editor.contains(range.startContainer) ? range : null
}

/** Whether the caret stands right behind a word: a "@" belongs to an address there, such as "ann@firm.example". */
export function isBehindWord(editor: HTMLElement): boolean {
  const { startContainer, startOffset } = selectedRange(editor) ?? {}
  return startContainer instanceof Text && /[\p{L}\p{N}._+-]$/u.test(startContainer.data.slice(0, startOffset))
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

function placeCaretAfter(node: Node): void {
  const selection = getSelection()
  if (node instanceof Text) selection?.collapse(node, node.length)
  else selection?.collapse(node.parentNode, [...(node.parentNode?.childNodes ?? [])].indexOf(node as ChildNode) + 1)
}

/** A "@" right before the range, which came by a paste or another way of typing. */
function findTriggerRangeBefore({ startContainer, startOffset }: Range): Range | null {
  const before = startContainer instanceof Text ? startContainer : startContainer.childNodes[startOffset - 1]
  if (!(before instanceof Text)) return null
  const end = before === startContainer ? startOffset : before.length
  if (before.data[end - 1] !== TRIGGER_CHAR) return null
  const trigger = document.createRange()
  trigger.setStart(before, end - 1)
  trigger.setEnd(before, end)
  return trigger
}

/** Removes the pill that the caret stands behind, with its space. False when there is none. */
export function backspaceAtPill(editor: HTMLElement): boolean {
  const range = selectedRange(editor)
  if (!range?.collapsed) return false
  const { startContainer, startOffset } = range
  const isText = startContainer instanceof Text
  if (isText && startOffset > 1) return false
  const before = isText ? startContainer.previousSibling : startContainer.childNodes[startOffset - 1]
  if (!isMentionPill(before)) return false
  if (isText && startOffset === 1) {
    if (startContainer.data[0] !== TRAILING_SPACE) return false
    startContainer.deleteData(0, 1)
  }
  before.remove()
  return true
}
