import { isHistoryTransaction } from '@tiptap/pm/history'
import { Plugin } from '@tiptap/pm/state'
import { Extension } from '@tiptap/react'

/** Bold stays on while its line is empty, also when that becomes a point or ceases to be one. */
const keepMarks = new Plugin({
  appendTransaction(edits, { selection, storedMarks }, { selection: { $from }, storedMarks: kept, tr }) {
    if (kept || $from.parent.content.size > 0 || !selection.empty || !edits.some(({ docChanged }) => docChanged))
      return null
    if (edits.some(edit => isHistoryTransaction(edit) || edit.mapping.mapResult(selection.from).deletedAcross))
      return null
    const marks = storedMarks ?? selection.$from.marks()
    return marks.length > 0 ? tr.setStoredMarks(marks) : null
  },
})

export const KeptMarks = Extension.create({ name: 'keptMarks', addProseMirrorPlugins: () => [keepMarks] })
