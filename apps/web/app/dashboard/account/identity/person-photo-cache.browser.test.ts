import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { createPersonPhotoCache, isPersonPhotoPath } from './person-photo-cache.ts'

const answers = new Map<string, Response>()
const fetched = vi.spyOn(globalThis, 'fetch')
beforeEach(() => {
  answers.clear()
  fetched.mockReset()
  fetched.mockImplementation(async path => answers.get(String(path))?.clone() ?? new Response(null, { status: 404 }))
})
const photo = (path: string) => answers.set(path, new Response('picture', { headers: { 'content-type': 'image/png' } }))

test.each([
  ['/api/avatar/profile/p-42.jpg', true],
  ['/api/avatar/abc_1', true],
  ['/api/avatar/a/b', false],
  ['/api/avatar/abc?x=1', false],
  ['/api/avatar/', false],
])('%s is a photo: %s', (path, isPhoto) => expect(isPersonPhotoPath(path)).toBe(isPhoto))

test('a photo is read once for all portraits, and belongs to one user', async () => {
  photo('/api/avatar/a')
  const cache = createPersonPhotoCache()
  const [first, second] = await Promise.all([cache.load('ada', '/api/avatar/a'), cache.load('ada', '/api/avatar/a')])
  expect(first).toMatch(/^blob:/)
  expect([second, cache.peek('ada', '/api/avatar/a')]).toEqual([first, first])
  expect(fetched).toHaveBeenCalledTimes(1)
  expect(cache.peek('grace', '/api/avatar/a')).toBeNull()
})

test('a missing photo is asked for again after a while, and the oldest ones go', async () => {
  const time = createFakeTime()
  const cache = createPersonPhotoCache({ limit: 2, time })
  expect(await cache.load('ada', '/api/avatar/late')).toBeNull()
  photo('/api/avatar/late')
  expect(await cache.load('ada', '/api/avatar/late')).toBeNull()
  await time.advance(600_000)
  expect(await cache.load('ada', '/api/avatar/late')).toMatch(/^blob:/)

  for (const name of ['b', 'c']) {
    photo(`/api/avatar/${name}`)
    await cache.load('ada', `/api/avatar/${name}`)
  }
  expect(cache.peek('ada', '/api/avatar/late')).toBeNull()
  expect(cache.peek('ada', '/api/avatar/b')).not.toBeNull()
})
