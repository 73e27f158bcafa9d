import { render } from '@zenqo/ui/testing/render.ts'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { useTypedDate } from './typed-date.ts'

function Starts() {
  const [value, setValue] = useState('2026-12-30T15:00')
  const typedDate = useTypedDate(setValue)
  const change = (event: { target: HTMLInputElement }) => setValue(event.target.value)
  return <input aria-label="Starts" type="datetime-local" value={value} onChange={change} {...typedDate} />
}

test.each([
  ['1/15/2027{Tab}9:30 AM', '2027-01-15T09:30'],
  ['01152027{Tab}0930AM', '2027-01-15T09:30'],
  ['1/15/2027, 9:30 AM', '2027-01-15T09:30'],
  ['1/15/2027 14:00{Tab}', '2027-01-15T14:00'],
  ['01/15/20270930AM', '2027-01-15T09:30'],
  ['2/3/2027', '2027-02-03T15:00'],
  ['{Tab}{Tab}{Tab}11', '2026-12-30T23:00'],
])('"%s" is %s', async (keys, value) => {
  render(<Starts />)
  const field = page.getByLabelText('Starts')
  ;(field.element() as HTMLElement).focus()
  await userEvent.keyboard(keys)
  await expect.element(field).toHaveValue(value)
})
