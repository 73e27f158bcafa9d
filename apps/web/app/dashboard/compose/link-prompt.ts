import type { Editor } from '@tiptap/react'
import { createObservable } from '@zenqo/contracts/observable.ts'

/** The editor that is asking for a link's address. Its `ComposeBody` shows the dialog. */
export const linkPrompt = createObservable<{ editor: Editor; href: string } | null>(null)

export function promptLink(editor: Editor | null): void {
  if (editor) linkPrompt.setState({ editor, href: editor.getAttributes('link')['href'] || 'https://' })
}

/** An empty address unlinks the selection, or the whole link under the caret. */
export function applyLink(editor: Editor, href: string): void {
  const chain = editor.chain().focus()
  if (href === '') chain.unsetLink().run()
  else chain.extendMarkRange('link').setLink({ href }).run()
}
