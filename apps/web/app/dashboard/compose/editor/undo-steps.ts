import { closeHistory } from '@tiptap/pm/history'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { Extension } from '@tiptap/react'

const isDeletion = ({ key, metaKey, ctrlKey }: KeyboardEvent) =>
  key === 'Backspace' || key === 'Delete' || (key === 'x' && (metaKey || ctrlKey))

/** Undo takes back a deletion, a paste or a line, and not all that was typed without a pause of half a second. */
function endSteps(): Plugin {
  let wasDeletion = false
  function end({ state, dispatch }: EditorView) {
    dispatch(closeHistory(state.tr))
  }
  return new Plugin({
    props: {
      handleKeyDown(view, event) {
        if ((isDeletion(event) && !wasDeletion) || event.key === 'Enter') end(view)
        wasDeletion = isDeletion(event)
      },
      handleDOMEvents: { cut: end, paste: end },
    },
  })
}
export const UndoSteps = Extension.create({
  name: 'undoSteps',
  priority: 1000,
  addProseMirrorPlugins: () => [endSteps()],
})
