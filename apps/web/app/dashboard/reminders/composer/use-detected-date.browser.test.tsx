import { render } from '@zenqo/ui/testing/render.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useDetectedDate } from './use-detected-date.ts'

test.each([
  ['send Thursday slides tomorrow', 'tomorrow'],
  ['send Thursday slides to Ada tomorrow', 'tomorrow'],
  ['Thursday press kit to Lucas tomorrow at 10pm', 'tomorrow at 10pm'],
  ['print Thursday seating plan on Wednesday', 'on Wednesday'],
  ['Tuesday prepare for the interview on Monday', 'Tuesday'],
  ['proofread Saturday programme by hand tomorrow', 'tomorrow'],
  ['call Ann Thursday, not tomorrow', 'Thursday,'],
  ['call Ann Thursday about lunch tomorrow', 'Thursday'],
  ['ask Ann on Thursday how Wednesday went', 'on Thursday'],
  ['Thursday call Ann', 'Thursday'],
  ['call Ann on Thursday about the lunch tomorrow', 'on Thursday'],
  ['order fish for Saturday by Thursday', 'by Thursday'],
  ['tax return due 31 January, chase Ann tomorrow', 'tomorrow'],
  ['pictures by Friday, chase Tom tomorrow', 'tomorrow'],
  ['copy by 20 January remind me on Thursday', 'on Thursday'],
  ['report by Friday as agreed on Wednesday', 'by Friday'],
  ['accounts to 31 March: draft next Friday', 'next Friday'],
  ['report due Thursday, call Ann if it is late on Friday', 'Thursday,'],
  ['fly Thursday back Sunday', 'Thursday'],
  ['book the hall for thursday 10-12', 'for thursday 10-12'],
  ['pay invoice 03/26 tomorrow', 'tomorrow'],
  ['call Ann 1/15', '1/15'],
  ['book the flight 15 jan tomorrow', 'tomorrow'],
  ['dentist 15 January, Tuesday 8:15', '15 January, Tuesday 8:15'],
  ['flat 3/1 viewing friday', 'friday'],
  ['15 jan call Ann, she is back Sunday', '15 jan'],
  ['15 jan prepare the slides for 4pm', '15 jan'],
  ['van hire saturday 8am until 6pm', 'saturday 8am'],
  ['friday noon until midnight', 'friday noon'],
  ['in 2 weeks send Friday notes to Ann', 'in 2 weeks'],
])('"%s" is due "%s"', async (text, due) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2030-01-07T10:00:00Z') })
  onTestFinished(() => void vi.useRealTimers())
  let detected: ReturnType<typeof useDetectedDate>
  function Field() {
    detected = useDetectedDate(text)
    return null
  }
  render(<Field />)
  const date = await detected!.detect()
  expect([date?.match, date?.isNeeded]).toEqual([due, /\d[-/]\d/.test(due)])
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
