/*
 * Drives the recipient field in a browser with keys, clicks and a paste, and checks which chips
 * come out and what text stays in the input. Each test opens a page of its own, registers its
 * closing with onTestFinished, and renders Guests, which holds the field's state, within
 * Dashboard. The first two tests store contacts and then run as one long session: chips and text
 * left by one step are the input of the next, so steps can't be moved alone. Waiting for an option
 * makes the next key meet suggestions instead of a running lookup.
 */
import { openTestPage } from '@zenqo/hooks/testing/open-test-page.tsx'
import { render } from '@zenqo/ui/testing/render.ts'
import { useState } from 'react'
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { RecipientChip } from './compose-initial.ts'
import { RecipientMultiSelect } from './recipient-multi-select.tsx'

/**
 * The field shows only what its caller hands back, so chips and text live in state here. Later
 * expectations count on the two chips at the start.
 */
function Guests() {
  const [chips, setChips] = useState<RecipientChip[]>([{ email: 'ann@acme.example' }, { email: 'bo@acme.example' }])
  const [text, setText] = useState('')
  return <RecipientMultiSelect label="Guests" value={chips} onChange={setChips} text={text} onTextChange={setText} />
}

test('a name that is entered before its lookup has ended becomes its first match, also from the next field', async () => {
  const { Dashboard, close, insert } = await openTestPage()
  onTestFinished(close)
  await insert('contacts', { full_name: 'Grace Mercer', primary_email: 'grace@acme.example' })
  render(
    <Dashboard>
      <Guests />
      <input aria-label="Title" />
    </Dashboard>,
  )
  const field = page.getByRole('combobox').element() as HTMLInputElement
  field.focus()
  // Inserts the name in one go, with Enter dispatched right behind it, so that the key comes
  // before the lookup has ended and enter() has to keep the name in `awaited`.
  document.execCommand('insertText', false, 'grace mer')
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
  page.getByLabelText('Title').element().focus()
  await expect.element(page.getByRole('button', { name: 'Remove grace@acme.example' })).toBeInTheDocument()
  await expect.element(page.getByRole('combobox')).toHaveValue('')

  await page.getByRole('button', { name: 'Remove grace@acme.example' }).click()
  await page.getByRole('combobox').click()
  // Escape closes the list, so Tab leaves "grace" without the ";" that endName adds only while it
  // is open. Enter then opens the list again for the same text.
  await userEvent.keyboard('grace{Escape}{Tab}{Shift>}{Tab}{/Shift}{Enter}')
  await page.getByRole('option', { name: 'Grace Mercer' }).findElement()
  await userEvent.keyboard('{Tab}')
  await expect.element(page.getByRole('button', { name: 'Remove grace@acme.example' })).toBeInTheDocument()

  await insert('contacts', { full_name: 'Ada Mercer', primary_email: 'ada@acme.example' })
  await page.getByRole('combobox').click()
  await userEvent.keyboard('mercer')
  await page.getByRole('option', { name: 'Ada Mercer' }).findElement()
  // "mercer" is a surname here, so the comma is typed as text and "mercer, ada" is looked up as
  // one person.
  await userEvent.keyboard(', ada{Enter}')
  await expect.element(page.getByRole('button', { name: 'Remove ada@acme.example' })).toBeInTheDocument()
  await expect.element(page.getByRole('combobox')).toHaveValue('')

  await userEvent.keyboard('zoe kerr')
  await page.getByLabelText('Title').click()
  await page.getByRole('combobox').click()
  // Leaving by a click adds no ";". When "@" is typed, change() sees "zoe kerrzoe@" and parts it
  // into "zoe kerr zoe@"; otherwise the surname would become part of the address.
  await userEvent.keyboard('{End}zoe@acme.example{Enter}')
  await expect.element(page.getByRole('button', { name: 'Remove zoe@acme.example' })).toBeInTheDocument()
  await expect.element(page.getByRole('combobox')).toHaveValue('')

  // An address that is typed behind other names replaces none.
  await userEvent.keyboard('ida lund{Tab}')
  await page.getByRole('combobox').click()
  await userEvent.keyboard('{End}simon barlow')
  await page.getByLabelText('Title').click()
  await page.getByRole('combobox').click()
  await userEvent.keyboard('{End}orders@cake.example{Enter}')
  await expect.element(page.getByRole('button', { name: 'Remove orders@cake.example' })).toBeInTheDocument()
  await expect.element(page.getByRole('combobox')).toHaveValue('ida lund; simon barlow; ')
  // Unlike "zoe kerr" before zoe@, this name doesn't fit the address behind it, so it has to stay
  // in the field.
  await userEvent.keyboard('anna de vries lukas@firma.de{Enter}')
  await expect.element(page.getByRole('combobox')).toHaveValue('ida lund; simon barlow; anna de vries; ')
})

test('everybody in a typed list becomes a recipient or stays in the field', async () => {
  const { Dashboard, close, insert } = await openTestPage()
  onTestFinished(close)
  const add = (full_name: string, primary_email: string, last_touch_at: Date | null = null) =>
    insert('contacts', { full_name, primary_email, last_touch_at })
  await add('Moritz Abel', 'moritz@acme.example', new Date())
  await add('Carla Mori', 'carla@acme.example', new Date())
  // A second address under the same name makes "carla" ambiguous, as the two people called Nils do
  // for "nils".
  await add('Carla Mori', 'carla@other.example')
  await add('Ada Mori', 'ada@acme.example')
  await add('Kristjan Tamm', 'kristjan@acme.example')
  await add('Nils Holm', 'holm@acme.example', new Date())
  await add('Nils Tamm', 'tamm@acme.example')
  render(
    <Dashboard>
      <Guests />
    </Dashboard>,
  )
  const field = page.getByRole('combobox')
  await field.click()
  await userEvent.keyboard('mori')
  await page.getByRole('option', { name: 'Ada Mori' }).findElement()
  await userEvent.keyboard(', a')
  await expect
    .poll(() =>
      page
        .getByRole('option')
        .elements()
        .map(option => option.textContent),
    )
    .toHaveLength(1)
  await userEvent.keyboard('da; zoe kerr, cy@acme.example;carla')
  await page.getByRole('option', { name: 'carla@other.example' }).findElement()
  await userEvent.keyboard('{Enter}')
  const chips = page.getByRole('button', { name: 'Remove' }).elements()
  expect(chips.map(({ ariaLabel }) => ariaLabel?.slice(7, -13))).toEqual(['ann', 'bo', 'ada', 'cy', 'carla'])
  await expect.element(field).toHaveValue('zoe kerr; ')
  // The chip of a person with a namesake shows the address.
  await expect.element(page.getByText('carla@acme.example')).toBeInTheDocument()

  await userEvent.keyboard('ida lund, jan')
  await page.getByRole('option', { name: 'Kristjan Tamm' }).findElement()
  await userEvent.keyboard('{Enter}')
  // "jan" is found only inside "Kristjan", a match by chance. Enter therefore picks nobody and
  // just ends the name with ";".
  await expect.element(field).toHaveValue('zoe kerr; ida lund; jan;')
  // After an arrow key, `byKey` is set, and even a match by chance can be taken.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await expect.element(page.getByRole('button', { name: 'Remove kristjan@acme.example' })).toBeInTheDocument()

  // Behind a name that nobody has, an address stands alone.
  await userEvent.keyboard(
    '{Control>}a{/Control}{Backspace}olivia thorne{Enter}olivia@thorne.example{Enter}van der mori, ada{Enter}',
  )
  await expect.element(page.getByRole('button', { name: 'Remove olivia@thorne.example' })).toBeInTheDocument()
  // Enter has put ";" behind "olivia thorne", so the address doesn't use up that name.
  await expect.element(field).toHaveValue('olivia thorne; van der mori, ada;')

  // The caret decides which name a key acts on: at Home, Enter must not take "carla". Later two
  // steps left from the end of "abl;" put the "e" into "abl", which makes "moritz abel".
  await userEvent.keyboard(
    'moritz abl{Enter}carla{Home}{Enter}{End}{Control>}{Backspace}{/Control}{ArrowLeft}{ArrowLeft}e',
  )
  await page.getByRole('option', { name: 'Moritz Abel' }).findElement()
  await userEvent.keyboard('{Tab}')
  await expect.element(page.getByRole('button', { name: 'Remove moritz@acme.example' })).toBeInTheDocument()

  // A comma takes nobody for a first name, only for a whole one.
  await userEvent.keyboard('{Control>}a{/Control}{Backspace}nils')
  await page.getByRole('option', { name: 'Nils Holm' }).findElement()
  await userEvent.keyboard(', nils tamm')
  // The comma has ended "nils" without taking Nils Holm. His option has to be gone before the next
  // comma, which takes the one person with the whole name.
  await expect.element(page.getByRole('option', { name: 'Nils Holm' })).not.toBeInTheDocument()
  await userEvent.keyboard(',')
  await expect.element(page.getByRole('button', { name: 'Remove tamm@acme.example' })).toBeInTheDocument()
  await userEvent.keyboard('mori')
  await page.getByRole('option', { name: 'Carla Mori' }).findElement()
  await userEvent.keyboard(', zoe,')
  // The first comma was kept, since Mori is a surname. At the second, nobody fits "mori, zoe", so
  // endName turns it into "mori; zoe;".
  await expect.element(field).toHaveValue('nils; mori; zoe;')
  // Four steps from the start lead right behind "nils", so " h" extends the first name of the list
  // to "nils h".
  await userEvent.keyboard('{Home}{ArrowRight>4/} h')
  await page.getByRole('option', { name: 'Nils Holm' }).findElement()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('button', { name: 'Remove holm@acme.example' })).toBeInTheDocument()
  await expect.element(field).toHaveValue('mori; zoe;')
})

/**
 * Title comes before the field here, so that Tab leads from it into the field. No contacts are
 * stored.
 */
async function openGuests() {
  const { Dashboard, close } = await openTestPage()
  onTestFinished(close)
  render(
    <Dashboard>
      <input aria-label="Title" />
      <Guests />
    </Dashboard>,
  )
}

test('holding Backspace deletes a pasted name for good, but no recipient', async () => {
  await openGuests()
  const field = page.getByRole('combobox')
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', 'Levi, Gil')
  await field.click()
  // A dispatched paste event inserts nothing by itself, so the text can only come from the field's
  // own handler.
  field.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  await expect.element(field).toHaveValue('Levi, Gil')
  // The first press deletes the selected text. The repeated ones meet an empty field, where
  // `repeat` keeps them from deleting chips.
  await userEvent.keyboard('{Control>}a{/Control}{Backspace>5/}')
  expect(page.getByRole('button', { name: 'Remove' }).elements()).toHaveLength(2)
  await userEvent.keyboard('{Tab}')
  await expect.element(field).toHaveValue('')
})

test('Tab leads past the chips to the field, and the arrow keys lead from there to the chips', async () => {
  await openGuests()
  const chips = () =>
    page
      .getByRole('button', { name: 'Remove' })
      .elements()
      .map(button => button.ariaLabel)
  await page.getByRole('textbox', { name: 'Title' }).click()
  await userEvent.keyboard('{Tab}gil levi')
  await expect.element(page.getByRole('combobox')).toHaveValue('gil levi')
  // With text in the field, ArrowLeft moves the caret, as walkChips is bound only while the query
  // is empty. Once it is cleared, two steps left lead over bo to ann, and Enter presses her
  // button.
  await userEvent.keyboard('{ArrowLeft}{Control>}a{/Control}{Backspace}{ArrowLeft}{ArrowLeft}{Enter}')
  await expect.poll(chips).toEqual(['Remove bo@acme.example'])
  await expect.element(page.getByRole('combobox')).toHaveFocus()
})

test('after a recipient is removed by a click, another name can be typed', async () => {
  await openGuests()
  await page.getByRole('textbox', { name: 'Title' }).fill('Lunch')
  // The button prevents the default of mouse down, which leaves the focus in Title, so remove()
  // has to move it to the field itself.
  await page.getByRole('button', { name: 'Remove ann@acme.example' }).click()
  await expect.element(page.getByRole('combobox')).toHaveFocus()
})

test.each([
  ['a click on the name', () => page.getByText('ann@acme.example').click()],
  ['the arrow keys', () => userEvent.keyboard('{Tab}{ArrowLeft}{ArrowLeft}')],
])('a recipient marked by %s is deleted by Backspace, and a typed name goes into the field', async (_, mark) => {
  await openGuests()
  // The arrow key case starts with Tab and needs the focus right before the field. Both ways then
  // mark ann.
  await page.getByRole('textbox', { name: 'Title' }).click()
  await mark()
  await userEvent.keyboard('{Backspace}')
  expect(page.getByRole('button', { name: 'Remove' }).elements()).toHaveLength(1)
  await page.getByText('bo@acme.example').click()
  // The key down of "g" moves the focus from the chip to the input early enough for that letter to
  // land there too.
  await userEvent.keyboard('gil levi')
  await expect.element(page.getByRole('combobox')).toHaveValue('gil levi')
  await expect.element(page.getByRole('button', { name: 'Remove bo@acme.example' })).toBeInTheDocument()
})
