import { Fragment, type Node, Slice } from '@tiptap/pm/model'
import { Plugin, type Selection } from '@tiptap/pm/state'
import { Extension } from '@tiptap/react'
import { markLength } from './typed-lists.ts'

interface OpenContent {
  content: Fragment
  openEnd: number
}

/** A list goes on with the one that it is pasted into. */
const openEndOf = ({ lastChild }: Fragment) => (lastChild?.type.name.endsWith('List') ? 1 : 0)

/** Removes the empty text block at the open end, and what holds nothing else. Returns null if there is none. */
function dropEmptyEnd(content: Fragment): OpenContent | null {
  const last = content.lastChild
  const inner = last && !last.isTextblock ? dropEmptyEnd(last.content) : null
  if (inner?.content.size) {
    const shortened = last!.copy(inner.content)
    return { content: content.replaceChild(content.childCount - 1, shortened), openEnd: inner.openEnd + 1 }
  }
  if (!inner && !(last?.isTextblock && last.content.size === 0)) return null
  const rest = Fragment.from(content.content.slice(0, -1))
  return { content: rest, openEnd: openEndOf(rest) }
}

const asLines = ({ content, openEnd }: OpenContent, openStart: number) =>
  new Slice(content, content.firstChild!.isTextblock ? 0 : openStart, openEnd)

function onlyTextBlock({ firstChild, childCount }: Fragment): Node | null {
  if (!firstChild || childCount > 1) return null
  return firstChild.isTextblock ? firstChild : onlyTextBlock(firstChild.content)
}

export const isBeforeText = ({ $from, empty }: Selection) =>
  empty && $from.parentOffset === 0 && $from.parent.content.size > 0

function linesOf(node: Node): Node[] {
  if (!node.isTextblock) return [node.copy(partLines(node.content))]
  const lines: Node[][] = [[]]
  node.forEach(part => void (part.type.name === 'hardBreak' ? lines.push([]) : lines.at(-1)!.push(part)))
  return lines.map(line => node.copy(Fragment.from(line)))
}
/** Lines that are copied from a mail can be one paragraph with breaks. Here each can be marked, moved and counted by itself. */
const partLines = ({ content }: Fragment): Fragment => Fragment.from(content.flatMap(linesOf))

/** Lines that are pasted into a list are points of it. Returns null for anything else. */
function asPoints({ content }: Slice, { $from }: Selection): Slice | null {
  const item = $from.depth > 1 ? $from.node(-1).type : null
  if (item?.name !== 'listItem' || $from.index(-1) > 0) return null
  const lines = content.content
  if (lines.length < 2 || !lines.every(({ type }) => type.name === 'paragraph')) return null
  const points = lines
    .filter(line => line.content.size > 0)
    .map((line, index) => item.create(null, line.cut(markLength(line, $from.node(-2), $from.index(-2) + index))))
  return new Slice(Fragment.from(points), 2, 2)
}

/** A word of a heading or a list item must not change the line that it is pasted into. A whole line stays one before another. */
function pastedSlice({ content, openStart, openEnd }: Slice, selection: Selection): Slice {
  const { $from, $to } = selection
  // Lines from within one paragraph come without it.
  const isWithin = content.firstChild?.isInline && content.content.some(({ type }) => type.name === 'hardBreak')
  const slice = isWithin
    ? new Slice(partLines(Fragment.from($from.parent.copy(content))), 1, 1)
    : new Slice(partLines(content), openStart, openEnd)
  const points = asPoints(slice, selection)
  if (points?.size) return points
  const open = Slice.maxOpen(slice.content)
  if (isBeforeText(selection)) {
    if (slice.openEnd < open.openEnd) return slice
    // A whole line is copied up to the start of the next one.
    const lines = dropEmptyEnd(slice.content)
    if (lines?.content.size) return asLines(lines, slice.openStart)
  }
  const block = onlyTextBlock(slice.content)
  const isList = !block && slice.content.firstChild?.type.name.endsWith('List')
  // In the line of a word, the first point would lose its number to the second.
  if (isList && $from.depth === 1 && $from.parentOffset > 0) return new Slice(slice.content, 0, slice.openEnd)
  if (!block) return slice
  const isBesideText = $from.parentOffset > 0 || $to.parentOffset < $to.parent.content.size
  return isBesideText ? new Slice(block.content, 0, 0) : open
}

/** Without the points around it, which would be empty where the line is pasted. */
function innermostList(slice: Slice): Slice {
  const list = slice.content.firstChild?.firstChild?.firstChild
  if (!list?.type.name.endsWith('List')) return slice
  return innermostList(new Slice(Fragment.from(list), slice.openStart - 2, slice.openEnd - 2))
}

function copyLines(): Plugin {
  let clickCount = 0
  return new Plugin({
    props: {
      handleDOMEvents: { mousedown: (_view, { detail }) => void (clickCount = detail) },
      // A triple click selects a line without its end.
      transformCopied(slice, { state }) {
        if (clickCount !== 3 || !onlyTextBlock(slice.content)?.eq(state.selection.$from.parent)) return slice
        const { content, openStart } = innermostList(slice)
        return asLines({ content, openEnd: openEndOf(content) }, openStart)
      },
      transformPasted: (slice, { state }) => pastedSlice(slice, state.selection),
    },
  })
}
export const CopiedLines = Extension.create({ name: 'copiedLines', addProseMirrorPlugins: () => [copyLines()] })
