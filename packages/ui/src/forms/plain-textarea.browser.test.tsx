/*
 * Checks in a real browser that a controlled plain text area keeps the caret while typing and
 * still follows its parent's value.
 */
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from '../testing/render.ts'
import { PlainTextarea } from './plain-textarea.tsx'

function Note() {
  const [text, setText] = useState('Hello world')
  return (
    <>
      <PlainTextarea aria-label="Note" value={text} onChange={event => setText(event.target.value)} />
      <button onClick={() => setText('')}>Clear</button>
    </>
  )
}

test('typing keeps the caret and never touches the content of the element, and a new value replaces the text', async () => {
  render(<Note />)
  const field = page.getByRole('textbox').element() as HTMLTextAreaElement
  field.focus()
  field.setSelectionRange(5, 5)
  await userEvent.keyboard(', my')
  // The caret starts at 5, after "Hello", and four typed characters take it to 9. No child nodes
  // means that React wrote no text content.
  expect([field.value, field.selectionStart, field.childNodes.length]).toEqual(['Hello, my world', 9, 0])
  await page.getByRole('button').click()
  expect(field.value).toBe('')
})
