import { Activity, useState, type ReactNode } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from '../testing/render.ts'
import { CoveredContext } from './covered.ts'
import { Dialog, DialogContent, DialogTitle } from './dialog.tsx'
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from './dropdown-menu.tsx'
import { Popover, PopoverContent, PopoverTrigger } from './popover.tsx'

const LAYERS: Record<string, (open: boolean, onOpenChange?: (open: boolean) => void) => ReactNode> = {
  popover: (open, onOpenChange) => (
    <Popover open={open} onOpenChange={onOpenChange}>
      <PopoverTrigger>Open</PopoverTrigger>
      <PopoverContent aria-label="Layer">
        <Counter />
      </PopoverContent>
    </Popover>
  ),
  dialog: (open, onOpenChange) => (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent>
        <DialogTitle>Layer</DialogTitle>
        <Counter />
      </DialogContent>
    </Dialog>
  ),
  menu: (open, onOpenChange) => (
    <DropdownMenu open={open} onOpenChange={onOpenChange}>
      <DropdownMenuTrigger>Open</DropdownMenuTrigger>
      <DropdownMenuContent>
        <Counter />
      </DropdownMenuContent>
    </DropdownMenu>
  ),
}

test.each(Object.keys(LAYERS))('A %s hides with its view, and comes back as it was or not at all', async kind => {
  const view = (mode: 'visible' | 'hidden', open: boolean) => <Activity mode={mode}>{LAYERS[kind]?.(open)}</Activity>
  const show = render(view('visible', true))
  const counter = page.getByText(/^Pressed/)
  await userEvent.click(counter)
  await expect.element(counter).toHaveTextContent('Pressed 1')

  show(view('hidden', true))
  await expect.element(counter).not.toBeVisible()
  await userEvent.click(document.body)

  show(view('visible', true))
  await nextFrame()
  expect(counter.element().checkVisibility({ opacityProperty: true })).toBe(true)
  await expect.element(counter).toHaveTextContent('Pressed 1')

  show(view('hidden', true))
  show(view('hidden', false))
  show(view('visible', false))
  await nextFrame()
  expect(document.querySelector('.zenqo-motion-fade')?.checkVisibility() ?? false).toBe(false)
  await expect.poll(() => document.querySelector('.zenqo-motion-fade')).toBe(null)
})

test('a menu that still faded when its view was left moves no focus when that comes back', async () => {
  const view = (mode: 'visible' | 'hidden', open: boolean) => (
    <>
      <textarea />
      <Activity mode={mode}>{LAYERS['menu']?.(open)}</Activity>
    </>
  )
  const show = render(view('visible', false))
  await page.getByRole('textbox').click()
  await userEvent.keyboard('Dear')
  show(view('visible', true))
  await expect.element(page.getByText(/^Pressed/)).toBeVisible()
  show(view('visible', false))
  show(view('hidden', false))
  const field = page.getByRole('textbox').element() as HTMLElement
  expect(document.activeElement).toBe(field)
  field.blur()
  show(view('visible', false))
  await nextFrame()
  expect(document.activeElement).toBe(document.body)
})

test.each(Object.keys(LAYERS))('A %s is covered with its view, and a press elsewhere leaves it open', async kind => {
  const requests: boolean[] = []
  const view = (isCovered: boolean) => (
    <CoveredContext value={isCovered}>{LAYERS[kind]?.(true, open => requests.push(open))}</CoveredContext>
  )
  const show = render(view(false))
  const counter = page.getByText(/^Pressed/)
  await expect.element(counter).toBeVisible()
  show(view(true))
  expect(counter.element().checkVisibility()).toBe(false)
  await userEvent.click(document.body)
  await userEvent.keyboard('{Escape}')
  show(view(false))
  await expect.element(counter).toBeVisible()
  expect(requests).toEqual([])
  await userEvent.keyboard('{Escape}')
  expect(requests).toEqual([false])
})

function Counter() {
  const [count, setCount] = useState(0)
  return (
    <button type="button" onClick={() => setCount(count + 1)}>
      Pressed {count}
    </button>
  )
}

const nextFrame = () => new Promise(resolve => requestAnimationFrame(resolve))
