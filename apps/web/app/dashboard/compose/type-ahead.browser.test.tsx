/*
 * Checks that keys pressed while nothing has the focus reach a compose window once its field or
 * editor gets it. `keepTypeAhead` has to be called before the keys, and focusing the target then
 * brings the text in. The last test covers when a focused field counts as being written in.
 */
import { render } from '@zenqo/ui/testing/render.ts'
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { createEditor } from './editor/create-editor.ts'
import { isWritingElsewhere, keepTypeAhead } from './type-ahead.ts'

test('what is typed before the window has the focus stands in it, and an address ends where Tab ended it', async () => {
  render(
    <section data-compose-layout="docked">
      <input />
    </section>,
  )
  keepTypeAhead()
  // Repeats of a key that is held down: neither shows up in the expected value.
  for (const key of ['c', 'Enter'])
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, repeat: true, bubbles: true }))
  // Backspace takes off the "p". In a one-line input, Tab and Enter each come out as a space.
  await userEvent.keyboard('bob@acme.cop{Backspace}{Tab}Hi{Enter}')
  const to = document.querySelector('input')!
  to.focus()
  await userEvent.keyboard('!')
  expect(to.value).toBe('bob@acme.co Hi !')
})

test('a window that begins in its text has that typed there too', async () => {
  const place = document.body.appendChild(document.createElement('section'))
  place.dataset['composeLayout'] = 'docked'
  const editor = createEditor({ html: '<p>Hello</p>', className: '', placeholder: () => '', onChange() {} })
  place.append(editor.view.dom)
  onTestFinished(() => (editor.destroy(), place.remove()))
  keepTypeAhead()
  await userEvent.keyboard('Thank you,{Enter}Ada')
  editor.view.focus()
  // Typed text goes before the existing "Hello", and Enter starts a new paragraph here.
  await expect.poll(() => editor.getText()).toBe('Thank you,\n\nAdaHello')
  await userEvent.keyboard(' B.')
  await expect.poll(() => editor.getText()).toBe('Thank you,\n\nAda B.Hello')
})

test('a window that gives way keeps no other one from the focus', () => {
  render(<input defaultValue="Dear Ada" />)
  const field = document.querySelector('input')!
  field.focus()
  expect(isWritingElsewhere()).toBe(true)
  // Hiding the field is enough, without a call to blur it.
  field.hidden = true
  expect(isWritingElsewhere()).toBe(false)
})
