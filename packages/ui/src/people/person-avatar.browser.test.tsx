import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from '../testing/render.ts'
import { PersonAvatar } from './person-avatar.tsx'
import { PersonAvatarSourceProvider, type PortraitSourceResolver } from './portrait-source.ts'

const dot = (color: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect width="9" height="9" fill="${color}"/></svg>`)}`
const photo = () => document.querySelector('img')?.getAttribute('src') ?? null

test('a photo that fails leaves the initials, and another one is tried', async () => {
  const show = render(<PersonAvatar name="Ada Lovelace" src="data:image/png;base64,none" />)
  await vi.waitFor(() => expect(photo()).toBeNull())
  await expect.element(page.getByText('AL')).toBeInTheDocument()
  show(<PersonAvatar name="Ada Lovelace" src={dot('red')} />)
  expect(photo()).toBe(dot('red'))
})

test.each([
  ['ring-1', 48],
  ['size-24', 96],
])('the class "%s" leaves a portrait %i px wide', (className, width) => {
  render(<PersonAvatar name="Ada" size="lg" className={className} />)
  expect(document.querySelector('[data-person-avatar]')?.clientWidth).toBe(width)
})

test('a portrait that is loaded for the page is given up with it', async () => {
  const released: string[] = []
  const resolver: PortraitSourceResolver = {
    accepts: source => source.startsWith('/portraits/'),
    load: async source => ({ src: dot(source.slice(11)), release: () => released.push(source) }),
  }
  const view = (src: string) => (
    <PersonAvatarSourceProvider value={resolver}>
      <PersonAvatar name="Ada" src={src} />
    </PersonAvatarSourceProvider>
  )
  const show = render(view('/portraits/red'))
  expect(photo()).toBeNull()
  await vi.waitFor(() => expect(photo()).toBe(dot('red')))
  show(view('/portraits/blue'))
  expect(photo()).toBeNull()
  await vi.waitFor(() => expect(photo()).toBe(dot('blue')))
  show(view(dot('green')))
  expect(photo()).toBe(dot('green'))
  expect(released).toEqual(['/portraits/red', '/portraits/blue'])
})
