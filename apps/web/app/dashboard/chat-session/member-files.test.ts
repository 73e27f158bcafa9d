import { expect, test } from 'vitest'
import { createMemberFiles } from './member-files.ts'

const named = (...names: string[]) => names.map(name => new File([], name))
const uploadsEnded = () => new Promise(resolve => setTimeout(resolve))

test('only ready files go with the message, and a removed one does not come back', async () => {
  const files = createMemberFiles(async ({ name }) =>
    name === 'failed' ? { error: 'No.' } : { id: name, readable: name !== 'unreadable' },
  )
  files.add(null, named('removed', 'ready', 'unreadable', 'failed'))
  files.remove(files.getState()[0]!.key)
  await uploadsEnded()
  expect(files.getState().map(file => file.state)).toEqual(['ready', 'unreadable', 'failed'])
  expect([files.take(null), files.getState()]).toEqual([['ready'], []])
})

test('files beyond the tenth are ignored', () => {
  const files = createMemberFiles(() => new Promise(() => {}))
  files.add(null, named(...'abc'.split('')))
  files.add(null, named(...'defghijklmno'.split('')))
  expect(
    files
      .getState()
      .map(file => file.name)
      .join(''),
  ).toBe('abcdefghij')
})

test('a file stays with its conversation, also when a new chat gets its id', async () => {
  const files = createMemberFiles(async ({ name }) => ({ id: name, readable: true }))
  files.add('other', named('a'))
  files.add(null, named('b'))
  files.assignNewChat('assigned')
  await uploadsEnded()
  expect([files.take(null), files.take('assigned'), files.take('other')]).toEqual([[], ['b'], ['a']])
})
