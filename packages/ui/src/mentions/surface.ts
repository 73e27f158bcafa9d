import { type Mention, type MentionValue, pillTokenLength, TRIGGER_CHAR } from './mention-value.ts'
import {
  buildPillElement,
  isMentionPill,
  MENTION_ID_ATTR,
  MENTION_KIND_ATTR,
  MENTION_NAME_ATTR,
} from './pill-element.ts'

// The editor's document is its state. Here it is read as a value, and written from one.

/** A line break at the very end shows no new line. This one stands behind it, and says nothing itself. */
const FILLER_ATTR = 'data-filler'
const isFiller = (node: Node) => node instanceof HTMLElement && node.hasAttribute(FILLER_ATTR) && !node.nextSibling

export function extractValue(editor: HTMLElement): MentionValue {
  const value = { plainText: '', mentions: [] as Mention[] }
  for (const node of editor.childNodes) walk(node, value)
  return value
}

function walk(node: Node, value: { plainText: string; mentions: Mention[] }): void {
  if (isMentionPill(node)) return readPill(node, value)
  if (node instanceof Text) value.plainText += node.data.replaceAll('\u00a0', ' ')
  else if (node instanceof HTMLBRElement) value.plainText += isFiller(node) ? '' : '\n'
  else for (const child of node.childNodes) walk(child, value)
}

function readPill(pill: HTMLElement, value: { plainText: string; mentions: Mention[] }) {
  const contactId = pill.getAttribute(MENTION_ID_ATTR)
  const name = pill.getAttribute(MENTION_NAME_ATTR)
  if (!contactId || !name) return
  const kind = pill.getAttribute(MENTION_KIND_ATTR) === 'company' ? { kind: 'company' as const } : {}
  value.mentions.push({ ...kind, contactId, name, offset: value.plainText.length, length: pillTokenLength(name) })
  value.plainText += TRIGGER_CHAR + name
}

export function hydrateFromValue(editor: HTMLElement, { plainText, mentions }: MentionValue): void {
  editor.replaceChildren()
  let cursor = 0
  for (const { kind, contactId, name, offset } of mentions.toSorted((a, b) => a.offset - b.offset)) {
    if (offset < cursor) continue
    editor.append(...textWithBreaks(plainText.slice(cursor, offset)))
    editor.append(buildPillElement({ contactId, name, photoUrl: null, ...(kind && { kind }) }))
    cursor = offset + pillTokenLength(name)
  }
  editor.append(...textWithBreaks(plainText.slice(cursor)))
  showLastLine(editor)
}

/** Each line as text, with a line break between two. */
export const textWithBreaks = (text: string): Node[] =>
  text
    .split('\n')
    .flatMap((line, place) => [
      ...(place > 0 ? [document.createElement('br')] : []),
      ...(line ? [document.createTextNode(line)] : []),
    ])

/** Makes room for the caret after a line break at the end. */
export function showLastLine(editor: HTMLElement): void {
  // What an insertion at the end of a text leaves behind.
  while (editor.lastChild instanceof Text && !editor.lastChild.data) editor.lastChild.remove()
  if (!(editor.lastChild instanceof HTMLBRElement) || isFiller(editor.lastChild)) return
  const filler = document.createElement('br')
  filler.setAttribute(FILLER_ATTR, '')
  editor.append(filler)
}

/** Emptied by the user, an editor keeps a line break of the browser's own, and the empty texts beside a pill. */
export function dropLastBreak(editor: HTMLElement): void {
  const [first, ...others] = [...editor.childNodes].filter(node => !(node instanceof Text) || node.data)
  if (others.length === 0 && first instanceof HTMLBRElement) editor.replaceChildren()
}
