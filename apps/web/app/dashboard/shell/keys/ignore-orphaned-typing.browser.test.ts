import { expect, onTestFinished, test } from 'vitest'
import { ignoreOrphanedTyping } from './ignore-orphaned-typing.ts'

const SHORTCUTS = 'acefjknrsux'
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

test.each([
  { typed: 'Dear João', used: [] },
  { typed: 'see if', used: ['s'] },
  { typed: 'jjkeejsx', used: [...'jjkeejsx'] },
  { typed: 'ljjj', used: ['j', 'j'] },
])('of "$typed", typed in no field, $used can be shortcuts', ({ typed, used }) => {
  onTestFinished(ignoreOrphanedTyping())
  const taken = [...typed].filter(key => press(key) && SHORTCUTS.includes(key))
  expect(taken).toEqual(used)
})

test.each([
  { typed: 'se', worked: 'se' },
  { typed: 'sej', worked: 'sej' },
  { typed: 'ueue', worked: 'ueue' },
  { typed: 'sea', worked: 's' },
])('of "$typed", pressed quickly, "$worked" works', async ({ typed, worked }) => {
  onTestFinished(ignoreOrphanedTyping())
  let pressed = ''
  const note = (event: KeyboardEvent) => (pressed += event.key)
  addEventListener('keydown', note)
  onTestFinished(() => removeEventListener('keydown', note))
  for (const key of typed) press(key)
  await new Promise(resolve => setTimeout(resolve, 300))
  expect(pressed).toBe(worked)
})

test('after a shortcut that has moved the focus, the next key is for the new place', () => {
  onTestFinished(ignoreOrphanedTyping())
  const rows = Array.from({ length: 4 }, () => document.body.appendChild(document.createElement('button')))
  const pressed: string[] = []
  for (const [index, row] of rows.entries()) {
    row.addEventListener('keydown', ({ key }) => {
      pressed.push(`${key}${index}`)
      if (key !== 's') rows[index + 1]?.focus()
    })
  }
  rows[0]!.focus()
  for (const key of 'sejx') press(key, document.activeElement!)
  expect(pressed).toEqual(['s0', 'e0', 'j1', 'x2'])
})

test('shortcuts work again after a pause, or when one is pressed again', async () => {
  onTestFinished(ignoreOrphanedTyping())
  press('d')
  expect(press('e')).toBe(false)
  await new Promise(resolve => setTimeout(resolve, 510))
  expect(press('e')).toBe(true)
  const field = document.body.appendChild(document.createElement('input'))
  press('a', field)
  field.remove()
  await new Promise(resolve => setTimeout(resolve, 1550))
  expect(press('e')).toBe(true)
})
