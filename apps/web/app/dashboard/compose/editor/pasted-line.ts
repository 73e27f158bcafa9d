import { Fragment, Slice } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'

interface OpenContent {
  content: Fragment
  openEnd: number
}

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
  // A list goes on with the one that it is pasted into.
  return { content: rest, openEnd: rest.lastChild?.type.name.endsWith('List') ? 1 : 0 }
}

/**
 * A whole line is copied up to the start of the next one. Pasted before another line, that start would make a heading or a list
 * item of it.
 */
export function pastedLine(slice: Slice, { state: { selection } }: EditorView): Slice {
  const { $from, empty } = selection
  const isLineStart = empty && $from.parentOffset === 0 && $from.parent.content.size > 0
  const line = isLineStart && slice.openEnd > 0 ? dropEmptyEnd(slice.content) : null
  if (!line?.content.size) return slice
  const openStart = line.content.firstChild!.isTextblock ? 0 : slice.openStart
  return new Slice(line.content, openStart, line.openEnd)
}
