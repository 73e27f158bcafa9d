/*
 * Checks when work held back for the first screen may begin. The test screen lifts the veil as
 * soon as it is laid out, and a prop says whether it still reads its rows. Fake timers step
 * through the waits, and the real ones are back before an awaited assertion.
 */
import { render } from '@zenqo/ui/testing/render.ts'
import { useLayoutEffect } from 'react'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { AppStartup, useAppStartup, useForegroundRead, useIsForegroundDone } from './startup-session.tsx'

/** Shown at once, before its rows are read. */
function Screen({ isReading }: { isReading: boolean }) {
  const startup = useAppStartup()
  useLayoutEffect(() => startup?.reveal(), [startup])
  useForegroundRead(isReading)
  return useIsForegroundDone() ? 'What waited' : 'The screen alone'
}
const screen = (isReading: boolean) => (
  <AppStartup>
    <Screen isReading={isReading} />
  </AppStartup>
)
const LATER = page.getByText('What waited')

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
})

test('what waits for the first screen begins once its rows are read', async () => {
  const show = render(screen(true))
  vi.advanceTimersByTime(900)
  show(screen(false))
  expect(LATER.query()).toBeNull()
  // Ending the read replaced the wait of 1000 ms with a new one of 50 ms. At 900 + 50 = 950 ms the
  // long wait would not be over yet, so passing shows that the short one took its place.
  vi.advanceTimersByTime(50)
  vi.useRealTimers()
  await expect.element(LATER).toBeInTheDocument()
})

test('rows that take long hold it up for a second', async () => {
  render(screen(true))
  vi.advanceTimersByTime(1000)
  vi.useRealTimers()
  await expect.element(LATER).toBeInTheDocument()
})
