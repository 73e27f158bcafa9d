import { openTestPage } from '@zenqo/hooks/testing/open-test-page.tsx'
import { render } from '@zenqo/ui/testing/render.ts'
import { useState } from 'react'
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { RecipientChip } from '../core/compose-initial.ts'
import { RecipientMultiSelect } from './recipient-multi-select.tsx'

function Guests() {
  const [chips, setChips] = useState<RecipientChip[]>([{ email: 'ann@acme.example' }, { email: 'bo@acme.example' }])
  const [text, setText] = useState('')
  return <RecipientMultiSelect label="Guests" value={chips} onChange={setChips} text={text} onTextChange={setText} />
}

const field = page.getByRole('combobox')
const option = (name: string) => page.getByRole('option', { name }).findElement()
const options = () =>
  (page.getByRole('option').elements() as HTMLElement[]).map(
    ({ ariaSelected, innerText }) => (ariaSelected === 'true' ? '> ' : '') + innerText.split('\n').at(-2),
  )
const chips = () =>
  page
    .getByRole('button', { name: 'Remove' })
    .elements()
    .map(({ ariaLabel }) => ariaLabel!.replace(/^Remove |@acme.example$/g, ''))

function paste(text: string) {
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  field.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
}

async function openGuests(...names: readonly string[]) {
  const { Dashboard, close, insert } = await openTestPage()
  onTestFinished(close)
  let day = 28
  const add = (full_name: string, primary_email: string, last_touch_at = new Date(Date.UTC(2026, 0, day--))) =>
    insert('contacts', { full_name, primary_email, last_touch_at })
  for (const name of names) await add(name, `${name.toLowerCase().replace(' ', '.')}@acme.example`)
  render(
    <Dashboard>
      <input aria-label="Title" />
      <Guests />
      <input aria-label="Place" />
    </Dashboard>,
  )
  return add
}

test('a name that is entered before anybody is highlighted stays, and makes nobody a recipient later', async () => {
  await openGuests('Grace Mercer')
  const input = field.element() as HTMLInputElement
  input.focus()
  document.execCommand('insertText', false, 'grace mer')
  for (const type of ['keydown', 'keyup'])
    await input.dispatchEvent(new KeyboardEvent(type, { key: 'Enter', bubbles: true, cancelable: true }))
  await option('Grace Mercer')
  await expect.element(field).toHaveValue('grace mer; ')
  expect(options()).toEqual(['Grace Mercer'])
  await userEvent.keyboard('{Tab}')
  await expect.element(page.getByLabelText('Place')).toHaveFocus()
  expect(chips()).toEqual(['ann', 'bo'])

  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{Enter}')
  await option('Grace Mercer')
  await userEvent.keyboard('{Tab}')
  await expect.poll(chips).toEqual(['ann', 'bo', 'grace.mercer'])
  await expect.element(field).toHaveValue('')
})

test('whoever is highlighted is taken, although other contacts arrive meanwhile', async () => {
  const add = await openGuests('Zoe Kerr', 'Zoe Whitlock', 'Zoe Winslow')
  await field.click()
  await userEvent.keyboard('zoe')
  await option('Zoe Winslow')
  await add('Zoe Archer', 'zoe.archer@acme.example', new Date())
  await option('Zoe Archer')
  expect(options()).toEqual(['> Zoe Kerr', 'Zoe Whitlock', 'Zoe Winslow', 'Zoe Archer'])
  await userEvent.keyboard('{ArrowDown}{ArrowDown}')
  await add('Zoe Baker', 'zoe.baker@acme.example', new Date())
  await option('Zoe Baker')
  await userEvent.keyboard('{Enter}')
  await expect.poll(chips).toEqual(['ann', 'bo', 'zoe.winslow'])
})

test('an address that is typed in full wins over a suggestion, unless an arrow key chose that one', async () => {
  const add = await openGuests()
  await add('Ada Love', 'ada@acme.example.org')
  await field.click()
  for (const key of ['{Enter}', '{Tab}', ',', ';']) {
    await userEvent.keyboard('ada@acme.example')
    await option('Ada Love')
    await userEvent.keyboard(key)
    await expect.poll(chips).toEqual(['ann', 'bo', 'ada'])
    await userEvent.keyboard('{Backspace}ada@acme.example')
    await option('Ada Love')
    await userEvent.keyboard(`{ArrowDown}${key}`)
    await expect.poll(chips).toEqual(['ann', 'bo', 'ada@acme.example.org'])
    await userEvent.keyboard('{Backspace}')
  }
})

test('what names nobody stays in the field, each name ended', async () => {
  await openGuests('Paula Berg', 'Kristjan Tamm', 'Nils Holm')
  await field.click()
  await userEvent.keyboard('paul, cy;zoe kerr; cy@acme.example,ida lund{Enter}jan')
  await option('Kristjan Tamm')
  await userEvent.keyboard('{Enter}')
  await expect.element(field).toHaveValue('paul, cy; zoe kerr; ida lund; jan; ')
  expect(chips()).toEqual(['ann', 'bo', 'cy'])
  // Only an arrow key chooses a person who has the text somewhere within a name.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await expect.poll(chips).toEqual(['ann', 'bo', 'cy', 'kristjan.tamm'])

  await userEvent.keyboard('nils')
  await page.getByLabelText('Title').click()
  await expect.element(field).toHaveValue('paul, cy; zoe kerr; ida lund; nils; ')
  // A name before others is completed where it stands.
  await field.click()
  await userEvent.keyboard('{Home}{ArrowRight>4/}{Delete>4/}')
  await option('Paula Berg')
  await userEvent.keyboard('{Enter}')
  await expect.poll(chips).toEqual(['ann', 'bo', 'cy', 'kristjan.tamm', 'paula.berg'])
  await expect.element(field).toHaveValue('zoe kerr; ida lund; nils; ')
})

test('the chip of a person with a namesake shows the address', async () => {
  const add = await openGuests('Carla Mori')
  await add('Carla Mori', 'carla@other.example')
  await field.click()
  await userEvent.keyboard('carla')
  await option('carla@other.example')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('carla.mori@acme.example')).toBeInTheDocument()
})

test('a pasted address replaces what is marked, and becomes a recipient', async () => {
  await openGuests()
  await field.click()
  await userEvent.keyboard('zoe old@acme.example{Shift>}{ArrowLeft>16/}{/Shift}')
  paste('new@acme.example')
  await expect.poll(chips).toEqual(['ann', 'bo', 'new'])
  await expect.element(field).toHaveValue('zoe ')
})

test('holding Backspace deletes a pasted name for good, but no recipient', async () => {
  await openGuests()
  await field.click()
  paste('Gil\nLevi')
  await expect.element(field).toHaveValue('Gil; Levi; ')
  await userEvent.keyboard('{Control>}a{/Control}{Backspace>5/}')
  expect(page.getByRole('button', { name: 'Remove' }).elements()).toHaveLength(2)
  await userEvent.keyboard('{Tab}')
  await expect.element(field).toHaveValue('')
})

test('Tab leads past the chips to the field, and the arrow keys lead from there to the chips', async () => {
  await openGuests()
  await page.getByRole('textbox', { name: 'Title' }).click()
  await userEvent.keyboard('{Tab}gil levi')
  await expect.element(page.getByRole('combobox')).toHaveValue('gil levi')
  await userEvent.keyboard('{ArrowLeft}{Control>}a{/Control}{Backspace}{ArrowLeft}{ArrowLeft}{Enter}')
  await expect.poll(chips).toEqual(['bo'])
  await expect.element(page.getByRole('combobox')).toHaveFocus()
})

test('after a recipient is removed by a click, another name can be typed', async () => {
  await openGuests()
  await page.getByRole('textbox', { name: 'Title' }).fill('Lunch')
  await page.getByRole('button', { name: 'Remove ann@acme.example' }).click()
  await expect.element(page.getByRole('combobox')).toHaveFocus()
})

test.each([
  ['a click on the name', () => page.getByText('ann@acme.example').click()],
  ['the arrow keys', () => userEvent.keyboard('{Tab}{ArrowLeft}{ArrowLeft}')],
])('a recipient marked by %s is deleted by Backspace, and a typed name goes into the field', async (_, mark) => {
  await openGuests()
  await page.getByRole('textbox', { name: 'Title' }).click()
  await mark()
  await userEvent.keyboard('{Backspace}')
  expect(page.getByRole('button', { name: 'Remove' }).elements()).toHaveLength(1)
  await page.getByText('bo@acme.example').click()
  await userEvent.keyboard('gil levi')
  await expect.element(page.getByRole('combobox')).toHaveValue('gil levi')
  await expect.element(page.getByRole('button', { name: 'Remove bo@acme.example' })).toBeInTheDocument()
})
