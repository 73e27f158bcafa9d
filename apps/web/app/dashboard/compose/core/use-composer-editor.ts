import type { Node } from '@tiptap/pm/model'
import type { Editor } from '@tiptap/react'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { createEditor, docProseText } from '../editor/create-editor.ts'
import { editableHtml, mailHtml } from '../editor/mail-lines.ts'
import type { Composer } from './composer.ts'
import { useInlineImages } from './use-inline-images.ts'

const proseOf = (editor: Editor) => ({ text: docProseText(editor.state.doc), html: mailHtml(editor) })

/** Where a caret belongs once the text was replaced: at the end if it was there, beside the same words, or behind the new ones. */
function caretAfter(former: Node, doc: Node, caret: number): number {
  const start = former.content.findDiffStart(doc.content)
  const end = former.content.findDiffEnd(doc.content)
  if (start === null || end === null) return caret
  if (caret >= former.content.size - 1) return doc.content.size
  if (caret <= start) return caret
  return caret < end.a ? doc.resolve(end.b).end() : caret + end.b - end.a
}

/** The editor lives as long as its view, also while that is hidden, so that text and undo history survive. */
export function useComposerEditor(composer: Composer, className: string, placeholder: string): Editor | null {
  const [editor, setEditor] = useState<Editor | null>(null)
  const shownPlaceholder = useRef(placeholder)

  useLifetimeEffect(() => {
    const created = createEditor({
      html: composer.getState().values.body.html,
      className,
      placeholder: () => shownPlaceholder.current,
      isPlain: () => composer.getState().values.channel === 'linkedin',
      onChange(changed) {
        const prose = proseOf(changed)
        composer.change({ prose, body: prose, untouched: null })
      },
    })
    composer.change({ prose: proseOf(created) })
    setEditor(created)
    return () => created.destroy()
  }, [composer])

  const { refreshes } = useSyncExternalStore(composer.subscribe, composer.getState)
  useEffect(() => {
    if (!editor || refreshes === 0) return
    const { doc: former, selection } = editor.state
    editor.commands.setContent(editableHtml(composer.getState().values.body.html), { emitUpdate: false })
    editor.commands.setTextSelection(caretAfter(former, editor.state.doc, selection.from))
    composer.change({ prose: proseOf(editor) })
  }, [composer, editor, refreshes])

  useEffect(() => {
    if (!editor || shownPlaceholder.current === placeholder) return
    shownPlaceholder.current = placeholder
    // Decorations are recomputed only by a transaction.
    editor.view.dispatch(editor.state.tr.setSelection(editor.state.selection))
  }, [editor, placeholder])

  useInlineImages(composer, editor)
  return editor
}
