/*
 * Drives the recorder with a fake clock and a fake microphone, so the time limit, a lost
 * microphone and a late permission play out without waiting or hardware. The last test checks the
 * loudness scale by itself.
 */
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test, vi } from 'vitest'
import { levelOfSamples } from './levels.ts'
import { createVoiceRecorder } from './voice-recorder.ts'

function setUp() {
  const time = createFakeTime()
  const stop = async () => ({ blob: new Blob(['sound']), mime: 'audio/webm' })
  const isConnected = vi.fn(() => true)
  const microphone = { record: vi.fn(), isConnected, pause: vi.fn(), release: vi.fn(), level: () => 1, stop }
  return { time, microphone, recorder: createVoiceRecorder(async () => microphone, time) }
}

test('a recording pauses at five minutes, and keeps that length when it is finished later', async () => {
  const { time, microphone, recorder } = setUp()
  await recorder.start()
  for (const level of [0.2, 0.5]) recorder.noteLevel(level)
  time.jump(299_000)
  // One more second reaches the limit. That tick cancels the timer, so the other four seconds
  // change nothing.
  await time.advance(5000)
  // Ignored, because the recording is already full; otherwise a peak of 100 would appear below.
  recorder.noteLevel(1)
  expect(recorder.getState()).toEqual({ status: 'full', elapsedMs: 300_000 })
  expect(microphone.pause).toHaveBeenCalledOnce()
  // Two levels spread over 48 peaks: the first half takes 0.2 as 20, the second 0.5 as 50.
  const peaks = [...Array<number>(24).fill(20), ...Array<number>(24).fill(50)]
  expect(await recorder.finish()).toMatchObject({ durationMs: 300_000, peaks })
  expect(microphone.release).toHaveBeenCalledOnce()
})

test('a recording ends with its microphone, and keeps what was said until then', async () => {
  const { time, microphone, recorder } = setUp()
  await recorder.start()
  await time.advance(2000)
  microphone.isConnected.mockReturnValue(false)
  await time.advance(5000)
  // The loss is noticed at the first tick after 2000 ms, which is 200 ms later.
  expect(recorder.getState()).toEqual({ status: 'cut', elapsedMs: 2200 })
  expect(await recorder.finish()).toMatchObject({ durationMs: 2200 })
})

test.for(['cancel', 'finish'] as const)('a microphone that is allowed after %s is turned off unused', async end => {
  const { time, microphone } = setUp()
  const recorder = createVoiceRecorder(() => new Promise(allow => time.after(1000, () => allow(microphone))), time)
  const starting = recorder.start()
  // No capture exists yet, but finishing also ends in a cancel, so both cases outdate the pending
  // start.
  await recorder[end]()
  await time.advance(1000)
  await starting
  expect(microphone.record).not.toHaveBeenCalled()
  expect(microphone.release).toHaveBeenCalledOnce()
  expect(recorder.getState().status).toBe('idle')
})

test.for([
  ['NotAllowedError', 'denied'],
  ['NotFoundError', 'failed'],
])('%s ends as %s', async ([name, status]) => {
  const recorder = createVoiceRecorder(() => Promise.reject(new DOMException('', name)), createFakeTime())
  await recorder.start()
  expect(recorder.getState().status).toBe(status)
})

test('silence has level 0, and a full square wave level 1', () => {
  // No samples count as silence. The square wave has an RMS near 1, about 0 dB, which is above the
  // loudest step of the scale and is clamped to 1.
  expect([[], [128, 128], [0, 255]].map(samples => levelOfSamples(Uint8Array.from(samples)))).toEqual([0, 0, 1])
})
