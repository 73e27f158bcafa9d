import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { expect, test, vi } from 'vitest'
import { createPortraitResolver } from './portrait-resolver.ts'

const scope = { userId: 'ada', workspaceId: 'w1' }
const address = (user: string, workspace: string, origin = API_ORIGIN) =>
  `${origin}/api/identity/portraits/${user}/p.webp?workspace=${workspace}`
const load = (source: string) => createPortraitResolver(scope).load(source, 90, new AbortController().signal)

test('the user’s own portrait comes in the size that is needed, and no other is asked for', async () => {
  const fetched = vi
    .spyOn(globalThis, 'fetch')
    .mockResolvedValue(new Response('picture', { headers: { 'content-type': 'image/webp' } }))
  expect((await load(address('ada', 'w1')))?.src).toMatch(/^blob:/)
  expect(fetched.mock.calls[0]?.[0]).toBe('/api/identity/portraits/ada/p.webp?workspace=w1&size=128')

  const others = [address('grace', 'w1'), address('ada', 'w2'), address('ada', 'w1', `${API_ORIGIN}:8443`)]
  for (const source of others) expect(await load(source)).toBeNull()
  expect(fetched).toHaveBeenCalledTimes(1)
  expect(createPortraitResolver(scope).accepts('https://elsewhere.example/photo.png')).toBe(false)
})
