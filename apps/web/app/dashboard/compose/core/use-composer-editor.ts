import { Selection } from '@tiptap/pm/state'
import { createDocument, type Editor } from '@tiptap/react'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import type { Body } from '../editor/body-model.ts'
import { createEditor } from '../editor/create-editor.ts'
import { editableHtml, mailHtml } from '../editor/mail-lines.ts'
import { docProseText } from '../editor/prose-text.ts'
import { replaceChanges } from '../editor/replace-changes.ts'
import { writeOutLinks } from '../editor/write-out-links.ts'
import type { Composer } from './composer.ts'
import { useInlineImages } from './use-inline-images.ts'

/** The text as it is now. Its HTML is made once it is read: with a picture, that takes longer than a key may. */
function proseOf({ state: { doc } }: Editor): Body {
  let html: string | undefined
  return {
    text: docProseText(doc),
    get html() {
      return (html ??= mailHtml(doc))
    },
  }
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
      quotedHtml: () => composer.getState().values.quote.html,
      onChange(changed) {
        const prose = proseOf(changed)
        composer.change({ prose, body: prose, untouched: null })
      },
    })
    composer.change({ prose: proseOf(created) })
    setEditor(created)
    return () => created.destroy()
  }, [composer])

  const { refreshes, values } = useSyncExternalStore(composer.subscribe, composer.getState)
  const isPlain = values.channel === 'linkedin'
  useEffect(() => {
    if (editor && isPlain) writeOutLinks(editor)
  }, [editor, isPlain])

  useEffect(() => {
    if (!editor || refreshes === 0) return
    const { tr, doc, selection, schema } = editor.state
    const { values, handoff } = composer.getState()
    replaceChanges(tr, createDocument(editableHtml(values.body.html), schema))
    // A caret at the end stays at the end.
    if (selection.eq(Selection.atEnd(doc))) tr.setSelection(Selection.atEnd(tr.doc))
    // Undo takes back the user's own words here, and what the assistant made of them, but nothing written elsewhere.
    editor.view.dispatch(tr.setMeta('addToHistory', handoff !== null).setMeta('preventUpdate', true))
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
