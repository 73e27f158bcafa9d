import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import { type Editor, Extension, InputRule } from '@tiptap/react'
import { endsList, isPoint, listLines, lowerPoint } from './list-lines.ts'
import { beginsList } from './number-lists.ts'

/** A stored draft may have "15. January" as a list, which must not lose its day. */
export function markOf({ type, attrs }: Node, index: number): string {
  if (type.name === 'orderedList') return `${attrs['start'] + index}. `
  return type.name === 'bulletList' ? '- ' : ''
}

/** The length of the marker with which a line begins, if the list shows that by itself. */
export function markLength(line: Node, list: Node, index: number): number {
  const mark = markOf(list, index)
  // With a sign for each image, so that the marker can be cut from the line.
  const text = line.textBetween(0, line.content.size, '', '\ufffc').replace(/^[*•]\s/, '- ')
  return text.startsWith(mark) ? mark.length : 0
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

/** Another number than the next one leaves the list, or changes the number of a line that is written already. */
const otherNumber = new InputRule({
  find: /^(\d+)\.\s$/,
  handler({ state, range, match, chain }) {
    const place = state.doc.resolve(range.from)
    const [list, item] = [place.node(-2), place.index(-2)]
    if (list?.type.name !== 'orderedList' || place.index(-1) > 0) return
    const isWritten = place.parent.content.size > range.to - range.from
    if (!isWritten && place.depth === 3) return void chain().liftListItem('listItem').run()
    if (item === 0) {
      if (isWritten) state.tr.delete(range.from, range.to).setNodeAttribute(place.before(-2), 'start', Number(match[1]))
      return
    }
    const end = place.before(-1)
    state.tr.delete(range.from, range.to).split(end)
    state.tr.setNodeMarkup(end + 1, null, { ...list.attrs, start: Number(match[1]) })
  },
})

/** Dashes below a numbered point are points of their own, one level lower. */
const bulletBelowNumber = new InputRule({
  find: /^[-*]\s$/,
  handler({ state: { tr, schema }, range, chain }) {
    const place = tr.doc.resolve(range.from)
    if (!isPoint(place) || place.node(-2).type.name !== 'orderedList') return null
    if (place.index(-2) === 0) {
      // The level that Tab has begun.
      if (place.depth < 5 || place.node(-2).childCount > 1) return null
      return void chain().deleteRange(range).toggleBulletList().run()
    }
    lowerPoint(tr, place, schema.nodes['bulletList']!, place.parent.cut(range.to - range.from))
  },
})

/** Dashes belong to the number that is typed above them. */
const numberAboveBullets = new InputRule({
  find: /^(\d+)\.\s$/,
  handler({ state: { tr, schema }, range, match }) {
    const line = tr.doc.resolve(range.from)
    const dashes = tr.doc.nodeAt(line.after())
    if (line.depth > 1 || line.parent.type.name !== 'paragraph' || dashes?.type.name !== 'bulletList') return null
    if (!beginsList(tr.doc, range.from, Number(match[1]))) return null
    const block = line.blockRange(tr.doc.resolve(line.after() + 1))!
    const list = { type: schema.nodes['orderedList']!, attrs: { start: Number(match[1]) } }
    tr.wrap(block, [list, { type: schema.nodes['listItem']! }]).delete(range.from + 2, range.to + 2)
  },
})

/** Whether the place is in dashes below a numbered point. */
const isBelowNumber = (place: ResolvedPos) =>
  place.depth > 4 && place.node(-2).type.name === 'bulletList' && place.node(-4).type.name === 'orderedList'

/** The next number leads out of the dashes. */
const numberAfterBullets = new InputRule({
  find: /^\d+\.\s$/,
  handler({ state, range, match, chain }) {
    const place = state.doc.resolve(range.from)
    if (!isBelowNumber(place) || markOf(place.node(-4), place.index(-4) + 1) !== match[0]) return null
    chain().deleteRange(range).liftListItem('listItem').run()
  },
})

/** Begins a line between two of one paragraph, as in answers to copied questions. Those below would belong to it otherwise. */
function splitAtBreak({ state, view }: Editor): true {
  const { pos } = state.selection.$from
  const tr = state.tr
    .delete(pos, pos + 1)
    .split(pos)
    .split(pos)
  view.dispatch(tr.setSelection(Selection.near(tr.doc.resolve(pos + 2))).scrollIntoView())
  return true
}

/** Lists that are written as in plain text, each line with its marker. */
export const TypedLists = Extension.create({
  name: 'typedLists',
  // Before the kit's, which would lead from an empty dash only to the next number.
  priority: 1000,
  addInputRules: () => [dropTypedMarker, otherNumber, bulletBelowNumber, numberAboveBullets, numberAfterBullets],
  addProseMirrorPlugins: () => [listLines],
  addKeyboardShortcuts: () => ({
    Enter({ editor }) {
      const { $from, empty } = editor.state.selection
      if (empty && $from.depth === 1 && $from.nodeAfter?.type.name === 'hardBreak') return splitAtBreak(editor)
      if (!empty || $from.parent.content.size > 0 || !isPoint($from)) return false
      if ($from.depth === 3) return editor.commands.liftListItem('listItem')
      // In the middle of the points, another number follows the dashes.
      if (!isBelowNumber($from) || !endsList($from)) return false
      return editor.chain().liftListItem('listItem').liftListItem('listItem').run()
    },
  }),
})
