/*
 * Checks in a real browser that the second click of a double click does no harm once the first has
 * changed the page. Small components remove, replace or open something on a click, and the tests
 * then look at what is left, what was pressed and where the focus is. Importing `onSingleClick`
 * also installs the window listeners, which the tests without that wrapper rely on.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from '../testing/render.ts'
import { onSingleClick } from './single-click.ts'

// The window is 400 ms. At once, the second click is dropped and only A goes; with a delay of 450
// ms both count, so A and B go.
test.each([
  { clicks: 'a double click', delay: 0, left: 'BC' },
  { clicks: 'two slow clicks in the same place', delay: 450, left: 'C' },
])('$clicks on a list’s first item: $left stays', async ({ delay, left }) => {
  function List() {
    const [items, setItems] = useState('ABC')
    // The key changes with the text, so React puts a new button in the same place, as when the
    // next item moves up.
    return (
      <button key={items} type="button" onClick={onSingleClick(() => setItems(items.slice(1)))}>
        {items}
      </button>
    )
  }
  render(<List />)
  const first = page.getByRole('button')
  await first.click({ clickCount: 2, delay })
  await expect.element(first).toHaveTextContent(left)
})

// Close has no wrapper here. The listener remembers it as the clicked control, and drops the
// second press because Close is no longer in that event's path.
test('a double click on what then goes does not press what lies underneath', async () => {
  const press = vi.fn()
  function Notice() {
    const [isOpen, setOpen] = useState(true)
    return (
      <div className="relative">
        <button type="button" className="size-20" onClick={press}>
          Trash
        </button>
        {isOpen && (
          <button type="button" className="absolute inset-0 size-20" onClick={() => setOpen(false)}>
            Close
          </button>
        )}
      </div>
    )
  }
  render(<Notice />)
  await page.getByRole('button', { name: 'Close' }).dblClick()
  await expect.element(page.getByRole('button', { name: 'Close' })).not.toBeInTheDocument()
  expect(press).not.toHaveBeenCalled()
})

test('a double click on what then goes leaves the focus in the field that it opened, also above a mail', async () => {
  function Menu() {
    const [isOpen, setOpen] = useState(true)
    return (
      <div className="relative">
        <iframe title="Mail" sandbox="" className="size-20" />
        {isOpen ? (
          <button type="button" className="absolute inset-0 size-20" onClick={() => setOpen(false)}>
            Reply
          </button>
        ) : (
          <input autoFocus />
        )}
      </div>
    )
  }
  render(<Menu />)
  await page.getByRole('button', { name: 'Reply' }).dblClick({ delay: 50 })
  // `toHaveFocus` passes as soon as it holds once, so a focus that is lost a little later would go
  // unnoticed without this wait.
  await new Promise(resolve => setTimeout(resolve, 100))
  await expect.element(page.getByRole('textbox')).toHaveFocus()
})

// This button stays, so the listeners alone would let its second click through and close the field
// again. `onSingleClick` clears the remembered control, which makes that click count as one for
// another.
test('a double click on the button that opens a field leaves the focus in the field', async () => {
  function Opener() {
    const [isOpen, setOpen] = useState(false)
    return (
      <>
        <button type="button" onClick={onSingleClick(() => setOpen(!isOpen))}>
          Note
        </button>
        {isOpen && <input autoFocus />}
      </>
    )
  }
  render(<Opener />)
  await page.getByRole('button').dblClick()
  await expect.element(page.getByRole('textbox')).toHaveFocus()
})
