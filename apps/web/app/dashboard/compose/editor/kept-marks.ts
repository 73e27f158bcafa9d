import { isHistoryTransaction } from '@tiptap/pm/history'
import { Plugin } from '@tiptap/pm/state'
import { Extension } from '@tiptap/react'

/**
 * Bold stays on while its line is empty, also when that becomes a point or ceases to be one. What is typed behind a pasted text
 * has the marks from before.
 */
const keepMarks = new Plugin({
  appendTransaction(edits, { selection, storedMarks }, { selection: { $from }, storedMarks: kept, tr }) {
    const marks = storedMarks ?? selection.$from.marks()
    if (edits.some(edit => edit.getMeta('paste'))) return tr.setStoredMarks(marks)
    if (kept || marks.length === 0 || $from.parent.content.size > 0 || !selection.empty) return null
    const isOther = edits.some(
      edit => isHistoryTransaction(edit) || edit.mapping.mapResult(selection.from).deletedAcross,
    )
    return isOther || !edits.some(({ docChanged }) => docChanged) ? null : tr.setStoredMarks(marks)
  },
})

export const KeptMarks = Extension.create({ name: 'keptMarks', addProseMirrorPlugins: () => [keepMarks] })
