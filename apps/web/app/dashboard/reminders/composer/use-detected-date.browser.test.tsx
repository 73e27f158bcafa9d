import { render } from '@zenqo/ui/testing/render.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useDetectedDate } from './use-detected-date.ts'

test('a relative time moves on until the text is saved', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: new Date('2030-01-07T10:00:00Z') })
  onTestFinished(() => void vi.useRealTimers())
  let at: Date | undefined
  function Field() {
    at = useDetectedDate('make tea in 1 minute')?.at
    return null
  }
  render(<Field />)
  await vi.waitFor(() => expect(at?.getUTCMinutes()).toBe(1))
  vi.advanceTimersByTime(120_000)
  await vi.waitFor(() => expect(at?.getUTCMinutes()).toBe(3))
})
