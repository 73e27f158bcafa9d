/*
 * Runs the virtual list in a real browser, since its positions depend on measured heights. Each
 * test scrolls through the handle, waits for `onViewChange` to report the place, then compares it
 * with the boxes on the page.
 */
import { Activity, createRef, useState } from 'react'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from '../testing/render.ts'
import { VirtualList, type ListView, type VirtualListHandle } from './virtual-list.tsx'

// Heights that the estimate can't know.
const heightOf = (index: number) => 30 + (index % 7) * 9
/**
 * From 30 to 84 pixels: item 5000 has 30 + 2 * 9 = 48, against an estimate of 40.
 */
const renderItem = (index: number) => <div style={{ height: heightOf(index) }}>Item {index}</div>
const list = page.getByRole('list', { name: 'Items' })

/** How far an item's top edge lies below that of the list's box. */
const distance = (index: number) =>
  page.getByText(`Item ${index}`, { exact: true }).element().getBoundingClientRect().top -
  list.element().parentElement!.getBoundingClientRect().top

test('Any item can be brought to the top, stays there while the view is away, and the list reports what it shows', async () => {
  const handle = createRef<VirtualListHandle>()
  let view: ListView | undefined
  const items = (mode: 'visible' | 'hidden') => (
    <Activity mode={mode}>
      <VirtualList
        ref={handle}
        ariaLabel="Items"
        count={10_000}
        estimatedHeight={40}
        renderItem={renderItem}
        header={<div style={{ height: 70 }}>Header</div>}
        onViewChange={next => {
          view = next
        }}
        className="h-80"
      />
    </Activity>
  )
  const show = render(items('visible'))
  await expect.poll(() => view?.firstIndex).toBe(0)
  expect(distance(0)).toBe(70)
  // Overscan adds 200 / 40 = 5 items beyond the view, so the number drawn stays small whatever the
  // count.
  expect(list.element().children.length).toBeLessThan(30)

  expect(handle.current?.scrollToIndex(5000, { relative: 12 })).toBe(true)
  await expect.poll(() => view?.top).toEqual({ index: 5000, relative: 12 })
  // The sign turns: 12 pixels scrolled past the edge put the item's top 12 above it.
  expect(distance(5000)).toBe(-12)

  // A hidden Activity keeps state but cleans up effects, so the list has to find its place again
  // when they rerun.
  show(items('hidden'))
  await new Promise(resolve => setTimeout(resolve, 50))
  show(items('visible'))
  await expect.poll(() => distance(5000)).toBe(-12)

  handle.current?.scrollToIndex(9999, { align: 'end' })
  await expect.poll(() => view?.isAtEnd).toBe(true)
  expect(view?.lastIndex).toBe(9999)
})

test('A list can scroll with what stands above it', async () => {
  const handle = createRef<VirtualListHandle>()
  let view: ListView | undefined
  function Page() {
    const [scroller, setScroller] = useState<HTMLElement | null>(null)
    return (
      <div ref={setScroller} className="h-80 overflow-y-auto">
        <div style={{ height: 500 }}>Above</div>
        <VirtualList
          ref={handle}
          ariaLabel="Items"
          count={1000}
          estimatedHeight={40}
          renderItem={renderItem}
          scrollParent={scroller}
          onViewChange={next => {
            view = next
          }}
        />
      </div>
    )
  }
  render(<Page />)
  // The scroller is null on the first render, and `scrollToIndex` answers false until it has a
  // height, so the call is repeated.
  await expect.poll(() => handle.current?.scrollToIndex(300)).toBe(true)
  await expect.poll(() => view?.top).toEqual({ index: 300, relative: 0 })
  const scroller = list.element().closest('.overflow-y-auto')!
  const item = page.getByText('Item 300', { exact: true }).element()
  // Holds only if the 500 pixels above the list are counted in its scroll margin.
  expect(item.getBoundingClientRect().top).toBe(scroller.getBoundingClientRect().top)
})
