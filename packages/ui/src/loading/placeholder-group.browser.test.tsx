/*
 * Checks the placeholder's timing at its edges, 400 milliseconds to appear and 150 to fade, on
 * fake timers. The text on the page tells which parts are rendered.
 */
import { flushSync } from 'react-dom'
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from '../testing/render.ts'
import { PlaceholderGroup } from './placeholder-group.tsx'

const group = (loading: boolean) => (
  <PlaceholderGroup loading={loading} placeholder="placeholder">
    content
  </PlaceholderGroup>
)
const seen = () => document.querySelector('[data-placeholder-phase]')!.textContent
const wait = (ms: number) => flushSync(() => vi.advanceTimersByTime(ms))

test('Only a long load shows the placeholder, which leaves over the content', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())

  const show = render(group(true))
  wait(399)
  expect(seen()).toBe('')
  show(group(false))
  expect(seen()).toBe('content')

  show(group(true))
  wait(400)
  expect(seen()).toBe('placeholder')
  show(group(false))
  expect(seen()).toBe('contentplaceholder')
  wait(149)
  expect(seen()).toBe('contentplaceholder')

  // Loading again during the fade drops the placeholder and the content at once, and a full new
  // delay of 400 starts. The old fade's timer must not bring the content back.
  show(group(true))
  expect(seen()).toBe('')
  wait(399)
  expect(seen()).toBe('')
  wait(1)
  expect(seen()).toBe('placeholder')
  show(group(false))
  wait(150)
  expect(seen()).toBe('content')
})
