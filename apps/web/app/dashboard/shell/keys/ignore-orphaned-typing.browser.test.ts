import { expect, onTestFinished, test } from 'vitest'
import { ignoreOrphanedTyping } from './ignore-orphaned-typing.ts'

const click = () => document.body.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
const press = (key: string, target: Element = document.body) =>
  target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))

test.each([
  { typed: ['a'], works: false },
  { typed: ['a', 'Enter'], works: true },
  { typed: ['a', 'Escape'], works: true },
  { typed: ['a'], before: click, works: true },
  { typed: ['a'], next: 'Enter', works: false },
  { typed: ['a'], next: 'Escape', works: true },
])('typed $typed, then the field goes: the next key works = $works', ({ typed, before, next = 'e', works }) => {
  onTestFinished(ignoreOrphanedTyping())
  const field = document.body.appendChild(document.createElement('input'))
  for (const key of typed) press(key, field)
  before?.()
  field.remove()
  expect(press(next)).toBe(works)
})

test('once the field has gone, letters do nothing until the user pauses', async () => {
  onTestFinished(ignoreOrphanedTyping())
  const field = document.body.appendChild(document.createElement('input'))
  press('a', field)
  field.remove()
  for (let count = 0; count < 4; count += 1) {
    await new Promise(resolve => setTimeout(resolve, 500))
    expect(press('e')).toBe(false)
  }
  await new Promise(resolve => setTimeout(resolve, 1550))
  expect(press('e')).toBe(true)
})
