/*
 * Drives three nested layers by keyboard in a real browser. Enter on each opener must move the
 * focus to the next layer's opener, and the walk back checks that Escape returns it. Visibility
 * alone doesn't prove stacking, so a hit test at an element's centre does.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { MenuInDialogInPopover } from '../../gallery/examples/layers/stacked-layers.tsx'
import { render } from '../testing/render.ts'

test('A menu in a dialog in a popover lies on top, and each Escape closes one layer', async () => {
  render(<MenuInDialogInPopover />)
  const layers = ['popover', 'dialog', 'menu'].map(name => page.getByRole('button', { name: `Open ${name}` }))
  const item = page.getByRole('menuitem', { name: 'First item' })

  await userEvent.tab()
  for (const opener of layers) {
    await expect.element(opener).toHaveFocus()
    await userEvent.keyboard('{Enter}')
  }
  await expect.element(item).toBeVisible()
  await expect.poll(() => isOnTop(item.element())).toBe(true)

  // Innermost first: Escape in the menu must give the focus back to "Open menu", uncovered, before
  // the next press.
  for (const opener of layers.toReversed()) {
    await userEvent.keyboard('{Escape}')
    await expect.element(opener).toHaveFocus()
    await expect.poll(() => isOnTop(opener.element())).toBe(true)
  }
  await expect.poll(() => document.querySelector('.zenqo-motion-fade')).toBe(null)
})

/** Whether a click in the middle of the element reaches it. */
function isOnTop(element: Element): boolean {
  const { x, y, width, height } = element.getBoundingClientRect()
  return element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
}
