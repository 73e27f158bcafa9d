import { render } from '@zenqo/ui/testing/render.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useDetectedDate } from './use-detected-date.ts'

test.each([
  ['call Ann on Thursday, not tomorrow', 'on Thursday', false],
  ['order fish for Saturday by Thursday', 'for Saturday', false],
  ['we met yesterday, call Ann tomorrow.', 'tomorrow', false],
  ['book the hall for thursday 10-12', 'for thursday 10-12', true],
  ['van hire saturday 8am until 6pm', 'saturday 8am until 6pm', true],
  ['call Ann 1/15', '1/15', true],
])('"%s" is due "%s", the first date ahead', async (text, due, isNeeded) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2030-01-07T10:00:00Z') })
  onTestFinished(() => void vi.useRealTimers())
  let detected: ReturnType<typeof useDetectedDate>
  function Field() {
    detected = useDetectedDate(text)
    return null
  }
  render(<Field />)
  const date = await detected!.detect()
  expect([date?.match, date?.isNeeded]).toEqual([due, isNeeded])
})

test('a relative time moves on until the text is saved, and a save does not wait for it to show', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: new Date('2030-01-07T10:00:00Z') })
  onTestFinished(() => void vi.useRealTimers())
  let detected: ReturnType<typeof useDetectedDate>
  function Field() {
    detected = useDetectedDate('make tea in 1 minute')
    return null
  }
  render(<Field />)
  expect(detected!.date).toBeNull()
  expect((await detected!.detect())?.at.getUTCMinutes()).toBe(1)
  await vi.waitFor(() => expect(detected.date?.at.getUTCMinutes()).toBe(1))
  vi.advanceTimersByTime(120_000)
  await vi.waitFor(() => expect(detected.date?.at.getUTCMinutes()).toBe(3))
})
