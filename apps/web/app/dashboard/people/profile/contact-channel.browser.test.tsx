import { render } from '@zenqo/ui/testing/render.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ContactChannel } from './contact-channel.tsx'

test('an address is marked by a drag that begins beside it, and written to by a click', async () => {
  const onEmail = vi.fn()
  const value = 'ann@quay.example'
  render(<ContactChannel row={{ channel: 'email', label: 'Work', value, href: null }} onEmail={onEmail} />)
  const row = page.getByRole('button')
  const before = document.body.appendChild(document.createElement('p'))
  onTestFinished(() => before.remove())
  before.textContent = '+44 20'
  getSelection()!.selectAllChildren(before)
  await userEvent.dragAndDrop(row, row, { sourcePosition: { x: 2, y: 4 }, targetPosition: { x: 60, y: 4 } })
  expect([getSelection()!.toString(), onEmail.mock.calls]).toEqual([value, []])
  await row.click()
  expect(onEmail).toHaveBeenCalledExactlyOnceWith(value)
})
