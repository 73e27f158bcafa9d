import { EditorContent } from '@tiptap/react'
import { render } from '@zenqo/ui/testing/render.ts'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { createEditor } from './create-editor.ts'
import { docProseText } from './prose-text.ts'
import { ComposeToolbar } from './format-controls.tsx'

function open(html: string) {
  const editor = createEditor({ html, className: '', placeholder: () => '', onChange() {} })
  onTestFinished(() => editor.destroy())
  render(
    <>
      <ComposeToolbar editor={editor} />
      <EditorContent editor={editor} />
    </>,
  )
  return { editor, text: () => docProseText(editor.state.doc) }
}

test.each([
  [15, 31, '1. Paul\n2. Mary\n3. John'],
  // Whole lines that are marked often end at the start of the next one.
  [15, 27, '1. Paul\n2. Mary\nJohn'],
  [19, 19, '1. Paul\nMary\nJohn'],
])('each selected line becomes a point: %i to %i', async (from, to, points) => {
  const { editor, text } = open('<p>New members:</p><p>Paul</p><p><b>Mary</b></p><p>John</p><p>Bye</p>')
  editor.commands.setTextSelection({ from, to })
  const button = page.getByRole('button', { name: 'Numbered list' })
  await button.click()
  expect(text()).toBe(`New members:\n${points}\nBye`)
  await button.click()
  expect(text()).toBe('New members:\nPaul\nMary\nJohn\nBye')
})
