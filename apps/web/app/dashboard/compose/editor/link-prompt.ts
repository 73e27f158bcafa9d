import type { Editor } from '@tiptap/react'
import { isMailAddress } from '@zenqo/contracts/fields.ts'
import { createObservable } from '@zenqo/contracts/observable.ts'

/** The editor that is asking for a link's address. Its `ComposeBody` shows the dialog. */
export const linkPrompt = createObservable<{ editor: Editor; href: string } | null>(null)

export function promptLink(editor: Editor | null): void {
  if (editor) linkPrompt.setState({ editor, href: editor.getAttributes('link')['href'] || 'https://' })
}

/** A mail program would take an address without its scheme for a file beside the mail. */
export function completeHref(typed: string): string {
  // Who clicks into the field pastes behind the "https://" that stands there.
  const address = typed.trim().replace(/^https?:\/\/(?=https?:|mailto:|tel:|[^/]+@[^/]+$)/i, '')
  if (/^(?:https?:\/\/)?$/i.test(address)) return ''
  if (isMailAddress(address)) return `mailto:${address}`
  // What is followed by a digit is a port: `harbour:8080`.
  return /^(?:tel:|[a-z]+:(?!\d))/i.test(address) ? address : `https://${address}`
}

/** An empty address unlinks the selection, or the whole link under the caret. Where there is no text to link, it is written. */
export function applyLink(editor: Editor, href: string): void {
  const chain = editor.chain().focus()
  const { from, empty } = editor.state.selection
  if (href === '') return void chain.unsetLink().run()
  if (empty && !editor.isActive('link')) {
    const text = href.replace(/^(?:mailto|tel):/i, '')
    const to = from + text.length
    chain.insertContent({ type: 'text', text }).setTextSelection({ from, to }).setLink({ href })
    return void chain.setTextSelection(to).run()
  }
  chain.extendMarkRange('link').setLink({ href }).run()
  // The next key must not replace the words.
  editor.commands.setTextSelection(editor.state.selection.to)
}
