/*
 * Types into a `TimeField` as a user would and compares two things after each step: the text in
 * the field and the value its parent received. Real key presses matter here, as the field decides
 * from each single change which former time the text builds on.
 */
import { render } from '@zenqo/ui/testing/render.ts'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { TimeField } from './time-field.tsx'

const NOW = new Date('2026-12-28T12:00Z')

/**
 * Holds the value as a form would. The output prints it in UTC, with "not " in front while the
 * text can't be read.
 */
function Starts() {
  const [time, setTime] = useState(new Date('2026-12-30T15:00Z'))
  const [isRead, setRead] = useState(true)
  const change = (next: Date, isNextRead: boolean) => {
    setTime(next)
    setRead(isNextRead)
  }
  return (
    <>
      <TimeField aria-label="Starts" value={time} zone="UTC" now={() => NOW} onChange={change} />
      <output>{`${isRead ? '' : 'not '}${time.toISOString().slice(0, 16)}`}</output>
    </>
  )
}

test('a time is read from the text on the screen, however often it is typed, and shown when the field is left', async () => {
  render(<Starts />)
  const field = page.getByLabelText('Starts')
  const time = page.getByRole('status')
  await field.click()
  await userEvent.keyboard('1/14/2027 9:00')
  await expect.element(field).toHaveValue('1/14/2027 9:00')
  await expect.element(time).toHaveTextContent(/^2027-01-14T09:00$/)
  // The first key replaces a longer text, so the day shown, 14 January, becomes the former one.
  await userEvent.keyboard('{Control>}a{/Control}10:00')
  await expect.element(time).toHaveTextContent(/^2027-01-14T10:00$/)
  // Deleting key by key keeps that former time, even through the empty text, so "4:30" is still on
  // 14 January.
  await userEvent.keyboard('{Backspace}{Backspace}{Backspace}{Backspace}{Backspace}4:30')
  await expect.element(time).toHaveTextContent(/^2027-01-14T16:30$/)
  await userEvent.tab()
  await expect.element(field).toHaveValue('Thu 14 Jan 2027, 16:30')

  await userEvent.tab({ shift: true })
  // Unreadable text hands back the former time, and is marked invalid only once the field is left.
  await userEvent.keyboard('soon')
  await expect.element(time).toHaveTextContent('not 2027-01-14T16:30')
  await expect.element(field).not.toBeInvalid()
  await userEvent.tab()
  await expect.element(field).toHaveValue('soon')
  await expect.element(field).toBeInvalid()
})
