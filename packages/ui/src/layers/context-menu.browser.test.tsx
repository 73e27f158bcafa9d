import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from '../testing/render.ts'
import { ContextMenu, ContextMenuContent, ContextMenuTrigger } from './context-menu.tsx'
import { DropdownMenuRadioGroup, DropdownMenuRadioItem } from './dropdown-menu.tsx'

test('a context menu opens at the pointer, outside the drag region, and closes when a radio item is chosen', async () => {
  const onValueChange = vi.fn()
  render(
    <ContextMenu>
      <ContextMenuTrigger>
        <p className="h-60">Area</p>
      </ContextMenuTrigger>
      <ContextMenuContent>
        <DropdownMenuRadioGroup value="name" onValueChange={value => onValueChange(value)}>
          <DropdownMenuRadioItem value="date">By date</DropdownMenuRadioItem>
        </DropdownMenuRadioGroup>
      </ContextMenuContent>
    </ContextMenu>,
  )
  await page.getByText('Area').click({ button: 'right', position: { x: 100, y: 80 } })
  await expect.element(page.getByRole('menu')).toBeVisible()
  const positioner = page.getByRole('menu').element().parentElement!
  expect(positioner.getBoundingClientRect().left).toBeCloseTo(100, -1)
  expect(getComputedStyle(positioner).getPropertyValue('app-region')).toBe('no-drag')
  await page.getByRole('menuitemradio', { name: 'By date' }).click()
  expect(onValueChange.mock.calls).toEqual([['date']])
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
})
