/*
 * Steps the loader through its phases on fake timers, reading the phase off the opacity.
 * `flushSync` renders what a timer has set before the next check.
 */
import { flushSync } from 'react-dom'
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from '../testing/render.ts'
import { FullPageLoader } from './full-page-loader.tsx'

const opacity = () => document.querySelector<HTMLElement>('[role=status]')?.style.opacity ?? 'nothing'
const wait = (ms: number) => flushSync(() => vi.advanceTimersByTime(ms))

test('The loader comes after a delay, fades, and never comes back', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())

  const brief = render(<FullPageLoader active />)
  // One millisecond short of the default delay of 150, so ending the load must cancel the timer.
  wait(149)
  brief(<FullPageLoader active={false} />)
  wait(1000)
  expect(opacity()).toBe('nothing')

  const long = render(<FullPageLoader active />)
  wait(150)
  expect(opacity()).toBe('1')
  long(<FullPageLoader active={false} />)
  expect(opacity()).toBe('0')
  wait(299)
  // Loading again doesn't stop the fade: 299 + 1 = 300 milliseconds still end it.
  long(<FullPageLoader active />)
  expect(opacity()).toBe('0')
  wait(1)
  expect(opacity()).toBe('nothing')
  wait(1000)
  expect(opacity()).toBe('nothing')
})

test('Without a delay the loader is there from the first render', () => {
  render(<FullPageLoader active delayMs={0} />)
  expect(opacity()).toBe('1')
})
