import { isHistoryTransaction } from '@tiptap/pm/history'
import { type EditorState, Plugin, type Transaction } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'
import { Extension } from '@tiptap/react'

/** Lists that an edit brings together become one, so that the numbers go on. */
function joinLists(edits: readonly Transaction[], { doc: former }: EditorState, { doc, tr }: EditorState) {
  // What undo brings back, or was written elsewhere, stays as it is.
  if (edits.some(edit => isHistoryTransaction(edit) || edit.getMeta('preventUpdate'))) return null
  const back = new Mapping(edits.flatMap(({ mapping }) => mapping.maps)).invert()
  doc.descendants((list, start, parent, index) => {
    if (!list.type.name.endsWith('List') || parent?.maybeChild(index - 1)?.type !== list.type) return
    const { nodeBefore, nodeAfter } = former.resolve(back.map(start))
    if (!nodeBefore || nodeBefore.type !== nodeAfter?.type) tr.join(tr.mapping.map(start))
  })
  return tr.docChanged ? tr : null
}

export const JoinedLists = Extension.create({
  name: 'joinedLists',
  addProseMirrorPlugins: () => [new Plugin({ appendTransaction: joinLists })],
})
