import { render } from '@zenqo/ui/testing/render.ts'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { useTypedDate } from './typed-date.ts'

function Time({ label }: { label: string }) {
  const [value, setValue] = useState('2026-12-30T15:00')
  const typedDate = useTypedDate(setValue)
  const change = (event: { target: HTMLInputElement }) => setValue(event.target.value)
  return <input aria-label={label} type="datetime-local" value={value} onChange={change} {...typedDate} />
}

test.each([
  ['1/15/2027{Tab}9:30 AM', '2027-01-15T09:30'],
  ['1/5{Tab}9:30 AM{Tab}1/5/27{ArrowRight}0100PM', '2027-01-05T09:30', '2027-01-05T13:00'],
  ['01152027{Tab}0930AM{Tab}1/15/2027, 11:00 AM', '2027-01-15T09:30', '2027-01-15T11:00'],
  ['2/3/2027{Tab}{Tab}2/4/2027', '2027-02-03T15:00', '2027-02-04T15:00'],
  ['1/16{Backspace}5', '2027-01-15T15:00'],
  ['{Tab}{Tab}{Tab}11', '2026-12-30T23:00'],
  ['{Tab}{Tab}{Tab}9.30', '2026-12-30T09:30'],
  ['{Tab}{Tab}{Tab}1:30', '2026-12-30T13:30'],
  ['{Tab}{Tab}{Tab}7:30', '2026-12-30T19:30'],
  ['{Tab}{Tab}{Tab}8:30', '2026-12-30T08:30'],
  ['{Tab}{Tab}{Tab}7pm{Escape}9:30', '2026-12-30T21:30'],
  ['{Tab}{Tab}{Tab}11 am', '2026-12-30T11:00'],
  ['{Tab}{Tab}{Tab}{Tab}30 am', '2026-12-30T03:30'],
  ['1/15 at 2 pm', '2027-01-15T14:00'],
  ['1/15{Tab}4', '2027-01-15T16:00'],
  ['{Tab}{Tab}{Tab}10:15 AM', '2026-12-30T10:15'],
  ['{Tab}{Tab}{Tab}12:05', '2026-12-30T12:05'],
])('"%s" is %s', async (keys, start, end = '2026-12-30T15:00') => {
  render(
    <form>
      <Time label="Starts" />
      <Time label="Ends" />
    </form>,
  )
  const starts = page.getByLabelText('Starts')
  ;(starts.element() as HTMLElement).focus()
  await userEvent.keyboard(keys)
  await expect.element(starts).toHaveValue(start)
  await expect.element(page.getByLabelText('Ends')).toHaveValue(end)
})

test.each([
  ['1:30p', '13:30'],
  ['6:45', '06:45'],
])('in a time field, "%s" is %s', async (keys, hour) => {
  function Hour() {
    const [value, setValue] = useState('08:00')
    return (
      <input type="time" value={value} onChange={({ target }) => setValue(target.value)} {...useTypedDate(setValue)} />
    )
  }
  render(<Hour />)
  const field = document.querySelector('input')!
  field.focus()
  await userEvent.keyboard(keys)
  expect(field.value).toBe(hour)
  await userEvent.keyboard('{Tab}{Tab}{Tab}')
  expect(document.activeElement).not.toBe(field)
})
