/*
 * Checks in a browser that the viewport holds its cards while the pointer is over them and lets
 * new ones in later. Each card is a button with its id as text, so the buttons in document order
 * give the order of the cards.
 */
import { DeviceAppearanceProvider } from '@zenqo/ui/appearance/device-appearance-provider.tsx'
import { render } from '@zenqo/ui/testing/render.ts'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { DirectoryViewport } from './directory-viewport.tsx'

const renderCard = ({ id }: { id: string }) => <button type="button">{id}</button>
const directory = (ids: string[], offset = 0) => (
  <DeviceAppearanceProvider>
    <div className="flex h-100 flex-col">
      <DirectoryViewport
        name="Contacts"
        items={ids.map(id => ({ id }))}
        offset={offset}
        total={ids.length + offset}
        onRangeChange={vi.fn()}
        renderCard={renderCard}
      />
    </div>
  </DeviceAppearanceProvider>
)
const cards = () =>
  page
    .getByRole('button')
    .elements()
    .map(({ textContent }) => textContent)

test('people who arrive move no card while the pointer is on its way to one, unless the user has scrolled on', async () => {
  const show = render(directory(['Ann', 'Bob']))
  await page.getByRole('button', { name: 'Bob' }).hover()
  show(directory(['Zoe', 'Ann', 'Bob']))
  expect(cards()).toEqual(['Ann', 'Bob'])
  // No further pointer event is sent: the hold has to end by itself.
  await expect.poll(cards, { timeout: 8000 }).toEqual(['Zoe', 'Ann', 'Bob'])
  await page.getByRole('button', { name: 'Bob' }).hover()
  // The only card is now the 61st cell, far below the view, so the top shows placeholders, which
  // aren't buttons.
  show(directory(['Eve'], 60))
  expect(cards()).toEqual([])
})
