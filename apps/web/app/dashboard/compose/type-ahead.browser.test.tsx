import { render } from '@zenqo/ui/testing/render.ts'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { keepTypeAhead } from './type-ahead.ts'

test('what is typed before the window has the focus stands in it, and an address ends where Tab ended it', async () => {
  render(
    <section data-compose-layout="docked">
      <input />
    </section>,
  )
  keepTypeAhead()
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'c', repeat: true, bubbles: true }))
  await userEvent.keyboard('bob@acme.cop{Backspace}{Tab}Hi')
  const to = document.querySelector('input')!
  to.focus()
  await userEvent.keyboard('!')
  expect(to.value).toBe('bob@acme.co Hi!')
})
