import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { recoverLostFocus } from './recover-lost-focus.ts'

test.each([
  { by: 'a key', press: () => userEvent.keyboard('{Enter}'), focused: 'Open B' },
  { by: 'the pointer', press: () => page.getByRole('button', { name: 'Delete A' }).click(), focused: 'Page' },
])('after a row is deleted by $by, "$focused" has the focus', async ({ press, focused }) => {
  const main = document.body.appendChild(document.createElement('main'))
  onTestFinished(() => main.remove())
  onTestFinished(recoverLostFocus())
  const rows = ['A', 'B'].map(name => `<li><button>Open ${name}</button><button>Delete ${name}</button></li>`)
  main.innerHTML = `<ul>${rows.join('')}</ul>`
  Object.assign(main, { tabIndex: -1, ariaLabel: 'Page' })
  const remove = main.querySelectorAll('button')[1]!
  remove.addEventListener('click', () => remove.closest('li')?.remove())
  remove.focus()
  await press()
  await expect.poll(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent).toBe(focused)
})

test('a button that was disabled while it worked gets the focus back', async () => {
  onTestFinished(recoverLostFocus())
  const button = document.body.appendChild(document.createElement('button'))
  onTestFinished(() => button.remove())
  button.focus()
  button.disabled = true
  await expect.poll(() => document.activeElement).toBe(document.body)
  button.disabled = false
  await expect.poll(() => document.activeElement).toBe(button)
})
