import { Fragment, type Node, type ResolvedPos } from '@tiptap/pm/model'
import { joinTextblockBackward } from '@tiptap/pm/commands'
import { Selection, type Transaction } from '@tiptap/pm/state'
import { Extension, InputRule } from '@tiptap/react'

/** A typed "15. January" is a list too, and must not lose its day. */
export function markOf({ type, attrs }: Node, index: number): string {
  if (type.name === 'orderedList') return `${attrs['start'] + index}. `
  return type.name === 'bulletList' ? '- ' : ''
}

/** Who types the marker of each line gets a list with the first, which marks the others by itself. */
const dropTypedMarker = new InputRule({
  find: /^(\d+\.|[-*])\s$/,
  handler({ state, range, match }) {
    const place = state.doc.resolve(range.from)
    const [list, item] = [place.node(-2), place.index(-2)]
    const isMarked = place.index(-1) === 0 && list && markOf(list, item) === match[0].replace('*', '-')
    if (!isMarked) return null
    state.tr.delete(range.from, range.to)
  },
})

/** Another number than the next one begins a list of its own, as in an answer to the questions 1, 3 and 4. */
const otherNumber = new InputRule({
  find: /^(\d+)\.\s$/,
  handler({ state, range, match }) {
    const place = state.doc.resolve(range.from)
    const [list, item] = [place.node(-2), place.index(-2)]
    if (list?.type.name !== 'orderedList' || item === 0 || place.index(-1) > 0) return
    const end = place.before(-1)
    state.tr.delete(range.from, range.to).split(end)
    state.tr.setNodeMarkup(end + 1, null, { ...list.attrs, start: Number(match[1]) })
  },
})

/** Puts the emptied point at `place` above the dashes that it holds, below the point before it. */
function beginDashes(tr: Transaction, place: ResolvedPos) {
  const [point, start] = [place.node(-1), place.before(-1)]
  const dashes = point.child(1)
  const first = point.type.create(null, place.parent.type.create())
  tr.delete(start, start + point.nodeSize).insert(start - 1, dashes.copy(Fragment.from(first).append(dashes.content)))
  tr.setSelection(Selection.near(tr.doc.resolve(start + 2)))
}

/** Dashes below a numbered point are points of their own, one level lower. */
const bulletBelowNumber = new InputRule({
  find: /^[-*]\s$/,
  handler({ state, range, chain }) {
    const place = state.doc.resolve(range.from)
    const isNumbered = place.index(-1) === 0 && place.node(-2)?.type.name === 'orderedList'
    if (!isNumbered || place.parent.content.size > range.to - range.from) return null
    if (place.index(-2) > 0) {
      if (place.node(-1).maybeChild(1)?.type.name !== 'bulletList')
        return void chain().deleteRange(range).sinkListItem('listItem').toggleBulletList().run()
      state.tr.delete(range.from, range.to)
      return beginDashes(state.tr, state.tr.doc.resolve(range.from))
    }
    // The level that Tab has begun.
    if (place.depth < 5 || place.node(-2).childCount > 1) return null
    chain().deleteRange(range).toggleBulletList().run()
  },
})

/** The numbered point below which the dash of this place stands. */
function numberAbove(place: ResolvedPos): { list: Node; item: number } | null {
  const list = place.depth > 4 && place.node(-2).type.name === 'bulletList' ? place.node(-4) : null
  return list?.type.name === 'orderedList' ? { list, item: place.index(-4) } : null
}

/** The next number leads out of the dashes. */
const numberAfterBullets = new InputRule({
  find: /^\d+\.\s$/,
  handler({ state, range, match, chain }) {
    const above = numberAbove(state.doc.resolve(range.from))
    if (!above || markOf(above.list, above.item + 1) !== match[0]) return null
    chain().deleteRange(range).liftListItem('listItem').run()
  },
})

/** Whether the place begins a point with others below it, which isn't the first of all. */
function isFollowedPoint(place: ResolvedPos): boolean {
  if (place.depth < 3 || place.node(-1).type.name !== 'listItem' || place.index(-1) > 0) return false
  const isFirst = place.index(-2) === 0 && place.depth === 3
  return !isFirst && place.index(-2) < place.node(-2).childCount - 1
}

const isSameList = (list: Node | null, next: Node | null) =>
  list !== null && list.type.name.endsWith('List') && list.type === next?.type && (next.attrs['start'] ?? 1) === 1

/** Lists that are written as in plain text, each line with its marker. */
export const TypedLists = Extension.create({
  name: 'typedLists',
  // Before the kit's, which would lead from an empty dash only to the next number.
  priority: 1000,
  addInputRules: () => [dropTypedMarker, otherNumber, bulletBelowNumber, numberAfterBullets],
  addKeyboardShortcuts: () => ({
    /** The kit would take the point out of its list, and the points below it too. */
    Backspace({ editor: { state, view } }) {
      const { $from, empty } = state.selection
      if (!empty || $from.parentOffset > 0 || $from.depth === 0) return false
      if (isFollowedPoint($from)) return joinTextblockBackward(state, view.dispatch)
      const [start, end] = [$from.before(), $from.after()]
      const isBetweenLists = isSameList(state.doc.resolve(start).nodeBefore, state.doc.resolve(end).nodeAfter)
      if ($from.parent.content.size > 0 || !isBetweenLists) return false
      const tr = state.tr.delete(start, end).join(start)
      view.dispatch(tr.setSelection(Selection.near(tr.doc.resolve(start), -1)))
      return true
    },
    Enter({ editor }) {
      const { $from, empty } = editor.state.selection
      const above = numberAbove($from)
      if (!empty || $from.parent.content.size > 0 || !above) return false
      // In the middle of the points, another number follows.
      const isLastDash = $from.index(-2) === $from.node(-2).childCount - 1
      if (!isLastDash || above.item < above.list.childCount - 1) return false
      return editor.chain().liftListItem('listItem').liftListItem('listItem').run()
    },
  }),
})
