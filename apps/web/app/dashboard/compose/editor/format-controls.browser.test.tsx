import { EditorContent } from '@tiptap/react'
import { render } from '@zenqo/ui/testing/render.ts'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { createEditor, docProseText } from './create-editor.ts'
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
  [15, 27, '1. Paul\n2. Mary\n3. John'],
  [15, 24, '1. Paul\n2. Mary\nJohn'],
  [19, 19, '1. Paul\nMary\nJohn'],
  [15, 20, '1. Paul\nMary\nJohn'],
  [15, 31, '1. Paul\n2. Mary\n3. John'],
])('each selected line becomes a point, also those of one paragraph: %i to %i', async (from, to, points) => {
  const { editor, text } = open('<p>New members:</p><p>Paul<br><b>Mary<br>John</b></p><p>Bye</p>')
  editor.commands.setTextSelection({ from, to })
  const button = page.getByRole('button', { name: 'Numbered list' })
  await button.click()
  expect(text()).toBe(`New members:\n${points}\nBye`)
  await button.click()
  expect(text()).toBe('New members:\nPaul\nMary\nJohn\nBye')
})

test('lines that have their markers already become points with one each', async () => {
  const { editor, text } = open('<p>1. Paul</p><p><b>2</b>. Mary</p><p>24. May party</p>')
  editor.commands.selectAll()
  await page.getByRole('button', { name: 'Numbered list' }).click()
  expect(text()).toBe('1. Paul\n2. Mary\n3. 24. May party')
})
