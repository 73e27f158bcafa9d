import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { submitOneText } from './submit-one-text.ts'

test.each([
  ['pressed again', '{Control>}{Enter}{Enter}{/Control}', 'note'],
  ['pressed again after more was written', '{Control>}{Enter}{/Control}a{Control>}{Enter}{/Control}', 'note mail'],
])('Command and Enter %s submits: %s', async (_, keys, submitted) => {
  onTestFinished(submitOneText())
  const place = document.body.appendChild(document.createElement('div'))
  onTestFinished(() => place.remove())
  place.innerHTML = '<textarea name="mail"></textarea><textarea name="note"></textarea>'
  const [mail, note] = place.querySelectorAll('textarea')
  const log: string[] = []
  place.addEventListener('keydown', ({ key, target }) => {
    if (key !== 'Enter') return
    log.push((target as HTMLTextAreaElement).name)
    mail!.focus()
  })
  note!.focus()
  await userEvent.keyboard(keys)
  expect(log.join(' ')).toBe(submitted)
})
