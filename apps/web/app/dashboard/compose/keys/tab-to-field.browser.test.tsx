/*
 * Runs `tabToField` in a real browser, since it relies on visibility and focus.
 */
import { render } from '@zenqo/ui/testing/render.ts'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { tabToField } from './tab-to-field.ts'

test('Tab leads from field to field, but chooses a word while an input method has the keys', async () => {
  render(
    <section onKeyDown={event => tabToField(event.nativeEvent, event.currentTarget)}>
      <input autoFocus />
      <button>Bold</button>
      <input type="checkbox" />
      <div contentEditable />
    </section>,
  )
  const subject = document.querySelector('input')!
  // Built by hand to set `isComposing`; focus must stay.
  subject.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', bubbles: true, isComposing: true }))
  expect(document.activeElement).toBe(subject)
  await userEvent.keyboard('{Tab}')
  // The button and the checkbox in between are skipped.
  expect(document.activeElement).toBe(document.querySelector('[contenteditable]'))
})
