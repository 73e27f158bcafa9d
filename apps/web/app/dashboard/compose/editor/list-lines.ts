import { Fragment, type Node, type NodeType, type ResolvedPos } from '@tiptap/pm/model'
import { isHistoryTransaction } from '@tiptap/pm/history'
import { type EditorState, Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'
import { numberLists } from './number-lists.ts'

/** Whether the line is the first of a point, which shows its mark. */
export const isPoint = (place: ResolvedPos) => place.node(-1)?.type.name === 'listItem' && place.index(-1) === 0

/** What stands below a line in its point. */
export const belowLine = (place: ResolvedPos) =>
  isPoint(place) ? place.node(-1).content.cut(place.parent.nodeSize) : Fragment.empty

/** Puts a point below the one above it, beside the points that it may have taken over from there. */
export function lowerPoint(tr: Transaction, place: ResolvedPos, list: NodeType, line = place.parent): Transaction {
  const [point, start] = [place.node(-1), place.before(-1)]
  const lower = list.create(null, point.type.create(null, line))
  tr.delete(start, start + point.nodeSize).insert(start - 1, Fragment.from(lower).append(belowLine(place)))
  return tr.setSelection(Selection.near(tr.doc.resolve(start + 2)))
}

export const endsList = (place: ResolvedPos) => place.end(1) - place.end() === place.depth - 1

/** Joins the line of the cursor with the one before or after it, if one of them is in a list. */
function joinLines({ state: { doc, selection, tr }, dispatch }: EditorView, side: -1 | 1): boolean {
  const { $from, empty } = selection
  const isAtEdge = $from.parentOffset === (side < 0 ? 0 : $from.parent.content.size)
  if (!empty || !$from.parent.isTextblock || !isAtEdge) return false
  // The kit takes the first and the last point out of their list.
  const isOuter = isPoint($from) && $from.depth === 3
  if (side < 0 && isOuter && ($from.index(1) === 0 || endsList($from))) return false
  const beside = Selection.findFrom(doc.resolve(side < 0 ? $from.before() : $from.after()), side)?.$from
  if (!beside?.parent.isTextblock || !(isPoint($from) || isPoint(beside))) return false

  const [above, below] = side < 0 ? [beside, $from] : [$from, beside]
  // Of an empty line and the next one, the next one stays as it is.
  const isAboveEmpty = above.parent.content.size + belowLine(above).size === 0 && below.parent.content.size > 0
  const dropped = isAboveEmpty ? above : below
  const depth = dropped.depth - Number(isPoint(dropped))
  tr.deleteRange(dropped.before(depth), dropped.after(depth))
  if (!isAboveEmpty) {
    tr.insert(above.after(Math.min(above.depth, below.depth)), belowLine(below))
    tr.insert(above.end(), below.parent.content)
  }
  tr.setSelection(Selection.near(tr.doc.resolve(isAboveEmpty ? tr.mapping.map(below.pos) : above.end())))
  dispatch(tr.scrollIntoView())
  return true
}

const nextNumber = (list: Node | null) => list?.type.name === 'orderedList' && list.attrs['start'] + list.childCount

/** Lists that the user brings together become one. `back` leads to places in the old document. */
function joinLists(old: Node, back: Mapping, tr: Transaction): void {
  const { doc } = tr
  doc.descendants((list, start, parent, index) => {
    const above = parent?.maybeChild(index - 1)
    if (above?.type !== list.type || !list.type.name.endsWith('List')) return
    // As in an answer to the questions 1 and 3.
    if (list.attrs['start'] > above.attrs['start'] + above.childCount) return
    const { nodeBefore, nodeAfter } = old.resolve(back.map(start))
    // "1. March" below "18. January" keeps its day.
    const isTyped = nodeAfter?.isTextblock && nodeAfter.textContent.startsWith(`${list.attrs['start']}.`)
    if (isTyped && list.attrs['start'] !== nextNumber(above)) return
    if (!nodeBefore || nodeBefore.type !== nodeAfter?.type) tr.join(tr.mapping.map(start))
  })
}

function normalizeLists(edits: readonly Transaction[], { doc: old }: EditorState, { tr }: EditorState) {
  // What undo brings back, or was written elsewhere, stays as it is.
  if (edits.some(edit => isHistoryTransaction(edit) || edit.getMeta('preventUpdate'))) return null
  const mapBack = () => new Mapping([...edits, tr].flatMap(({ mapping }) => mapping.maps)).invert()
  joinLists(old, mapBack(), tr)
  numberLists(old, mapBack(), tr)
  return tr.docChanged ? tr : null
}

export const listLines = new Plugin({
  appendTransaction: normalizeLists,
  props: {
    handleKeyDown: (view, { key }) =>
      (key === 'Backspace' && joinLines(view, -1)) || (key === 'Delete' && joinLines(view, 1)),
  },
})
