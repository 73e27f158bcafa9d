/*
 * Drives the combobox in a real browser. A small stateful parent holds the chosen value, so a
 * choice shows in the trigger's text. Focus is checked along with it, since it moves to the search
 * field on opening and back to the trigger on closing.
 */
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from '../testing/render.ts'
import { VISIBLE_CAP } from './combobox-search.tsx'
import { Combobox } from './combobox.tsx'

const OPTIONS = Array.from({ length: 500 }, (_, index) => ({ value: `zone-${index}`, label: `City ${index}` }))

/**
 * The name matches as a substring, which is needed because the trigger's full name also carries
 * the value, as in "City: nowhere".
 */
const trigger = page.getByRole('button', { name: 'City' })
const field = page.getByRole('combobox')
const options = page.getByRole('option')
/**
 * Focus stays in the field while the arrows move, so the highlighted option is found by the id
 * that the field points to; null when it points to none.
 */
const active = () =>
  document.getElementById(field.element().getAttribute('aria-activedescendant') ?? '')?.textContent ?? null

function Cities() {
  const [value, setValue] = useState('nowhere')
  return <Combobox ariaLabel="City" value={value} options={OPTIONS} onSelect={setValue} />
}

test('A person finds an option by its label or value and chooses it with the keyboard', async () => {
  render(<Cities />)
  await expect.element(trigger).toHaveTextContent('nowhere')
  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  await expect.element(field).toHaveFocus()
  expect(options.elements()).toHaveLength(VISIBLE_CAP)

  await userEvent.keyboard(' CITY 42')
  expect(options.elements().map(option => option.textContent)).toEqual([
    'City 42',
    ...Array.from({ length: 10 }, (_, index) => `City 42${index}`),
  ])
  // Up stays on row 0 instead of wrapping to the last; two steps down then reach row 2, "City
  // 421".
  await userEvent.keyboard('{ArrowUp}{ArrowDown}{ArrowDown}')
  expect(active()).toBe('City 421')
  await userEvent.keyboard('{End}{ArrowDown}')
  expect(active()).toBe('City 429')
  await userEvent.keyboard('{Enter}')
  await expect.element(trigger).toHaveTextContent('City 429')
  await expect.element(trigger).toHaveFocus()

  await userEvent.keyboard('{Enter}')
  await expect.element(field).toHaveValue('')
  expect(active()).toBe('City 0')
})

test('Enter neither chooses while a word is being composed, nor when nothing matches', async () => {
  render(<Cities />)
  await userEvent.click(trigger)
  await expect.element(field).toHaveFocus()
  // Dispatched by hand to set `isComposing`. It has to bubble, because React listens at the root.
  field
    .element()
    .dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true, cancelable: true }))
  await expect.element(field).toHaveFocus()
  await expect.element(trigger).toHaveTextContent('nowhere')

  await userEvent.keyboard('xyz{ArrowDown}{Enter}')
  await expect.element(page.getByText('No matches.')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(trigger).toHaveFocus()
  await expect.element(trigger).toHaveTextContent('nowhere')
})
