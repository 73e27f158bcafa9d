/*
 * Tests the attachment store with fake uploads in place of the server, covering removal during an
 * upload, the outcome states, and the limit per message.
 */
import { expect, test } from 'vitest'
import { createMemberFiles } from './member-files.ts'

const named = (...names: string[]) => names.map(name => new File([], name))
/**
 * A timer fires after the pending promise callbacks, by which time the fake uploads have all
 * settled.
 */
const uploadsEnded = () => new Promise(resolve => setTimeout(resolve))

test('only ready files go with the message, and a removed one does not come back', async () => {
  const files = createMemberFiles(async ({ name }) =>
    name === 'failed' ? { error: 'No.' } : { id: name, readable: name !== 'unreadable' },
  )
  files.add(named('removed', 'ready', 'unreadable', 'failed'))
  // The upload is still in flight here, so its result arrives for a file that is gone.
  files.remove(files.getState()[0]!.key)
  await uploadsEnded()
  expect(files.getState().map(file => file.state)).toEqual(['ready', 'unreadable', 'failed'])
  expect([files.take(), files.getState()]).toEqual([['ready'], []])
})

test('files beyond the tenth are ignored', () => {
  const files = createMemberFiles(() => new Promise(() => {}))
  files.add(named(...'abc'.split('')))
  // Three places are taken, so seven of these twelve fit: d to j.
  files.add(named(...'defghijklmno'.split('')))
  expect(
    files
      .getState()
      .map(file => file.name)
      .join(''),
  ).toBe('abcdefghij')
})
