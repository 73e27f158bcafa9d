import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { returnToText } from './return-to-text.ts'

test.each([
  ['a button', '<button>Press</button>', 'Dear all, and'],
  ['a button that goes', '<button onclick="this.remove()">Press</button>', 'Dear all, and'],
  ['a button that opens a field', '<button onclick="this.nextSibling.focus()">Press</button><input>', 'Dear all,'],
  ['a ticked row', '<p data-interactive-row><button role="checkbox">Press</button></p>', 'Dear all,'],
  ['a row that opens', '<button data-row-primary-action>Press</button>', 'Dear all,'],
])('after a click on %s, what is typed on is where it belongs', async (_, html, text) => {
  const place = document.body.appendChild(document.createElement('main'))
  onTestFinished(() => place.remove())
  onTestFinished(returnToText())
  const shortcut = vi.fn()
  window.addEventListener('keydown', shortcut, true)
  onTestFinished(() => window.removeEventListener('keydown', shortcut, true))
  place.innerHTML = `<div contenteditable></div>${html}`
  const field = place.querySelector<HTMLElement>('div')!
  field.focus()
  await userEvent.keyboard('Dear all,')
  shortcut.mockClear()
  await page.getByText('Press').click()
  await userEvent.keyboard(' and')
  expect(field.textContent.replace('\u00a0', ' ')).toBe(text)
  if (text.endsWith('and')) expect(shortcut).toHaveBeenCalledTimes(3)
})
