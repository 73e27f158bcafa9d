/*
 * Tests `useHeldOrder` through a component that joins the shown titles into one string, so that
 * both order and content can be read from its text.
 */
import { render } from '@zenqo/ui/testing/render.ts'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { useHeldOrder } from './use-held-order.ts'

function Cards({ items, offset = 0 }: { items: { id: string; title: string }[]; offset?: number }) {
  const { shown, handlePointerMove } = useHeldOrder({ items, offset, total: items.length })
  return <main onPointerMove={handlePointerMove}>{shown.items.map(({ title }) => title).join()}</main>
}

test('cards keep their places while the pointer moves over them, but not when the user has scrolled on', async () => {
  const [ann, ben] = [
    { id: 'ann', title: 'Ann' },
    { id: 'ben', title: 'Ben' },
  ]
  const cards = page.getByRole('main')
  const show = render(<Cards items={[ben]} />)
  await userEvent.hover(cards)
  show(<Cards items={[ann, { ...ben, title: 'Ben, spoken to today' }]} />)
  // The order is held but the content isn't: Ann has to wait, while Ben's new title appears at
  // once.
  expect(cards.element().textContent).toBe('Ben, spoken to today')
  await expect.poll(() => cards.element().textContent).toBe('Ann,Ben, spoken to today')

  // Another position makes the pointer move again, which starts a second hold. The new offset must
  // override it without a wait.
  await userEvent.hover(cards, { position: { x: 5, y: 5 } })
  show(<Cards items={[ben]} offset={60} />)
  expect(cards.element().textContent).toBe('Ben')
})
