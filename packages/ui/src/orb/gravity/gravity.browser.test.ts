/*
 * Drives a gravity with real pointer and key events in a browser and checks which pointer shows:
 * the drawn element or the system's, read from the body's computed cursor. Each test starts with
 * one attached orb and a loaded sprite. Drawing happens in animation frames, so its results are
 * polled, while hiding on a key or a move is checked at once.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createGravity } from './gravity.ts'

const SPRITE = {
  src: `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="20" height="30"><path d="M0 0v24l6-6 12 0Z"/></svg>')}`,
  width: 20,
  height: 30,
  hotX: 0,
  hotY: 0,
}

const drawn = () => document.querySelector<HTMLElement>('.thinking-orb-gravity-cursor')
const isDrawn = () => drawn()?.style.display === 'block'
const isSystemCursorHidden = () => getComputedStyle(document.body).cursor === 'none'
const move = (x: number, y: number, pointerType = 'mouse') =>
  document.dispatchEvent(new PointerEvent('pointermove', { clientX: x, clientY: y, pointerType }))

let gravity = createGravity()

beforeEach(async () => {
  // Answers yes to the fine pointer and hover queries and no to others, so the machine's own
  // settings can't block the swap.
  vi.spyOn(window, 'matchMedia').mockImplementation(
    query => ({ matches: /pointer: fine|hover: hover/.test(query) }) as MediaQueryList,
  )
  document.body.innerHTML =
    '<div id="orb" style="position: fixed; inset: 100px auto auto 100px; width: 40px; height: 40px"></div>'
  document.body.style.height = '100vh'
  gravity = createGravity()
  const detach = gravity.attachGravity(document.querySelector('#orb')!, { reach: 50 })
  expect(gravity.swapBlockedBy()).toBe('no pointer sprite set')
  gravity.setGravitySprite(SPRITE)
  // The block lifts only after the picture's load event.
  await expect.poll(() => gravity.swapBlockedBy()).toBe(null)
  onTestFinished(() => {
    detach()
    vi.restoreAllMocks()
    document.body.innerHTML = ''
  })
})

test('Near the element the drawn pointer takes the place of the system one, until a key is pressed', async () => {
  // The orb spans 100 to 140 on both axes, so this is 10 px from its right edge, within the reach
  // of 50.
  move(150, 120)
  await expect.poll(isDrawn).toBe(true)
  expect(isSystemCursorHidden()).toBe(true)
  // The hotspot is 0, 0, so only the padding of 48 comes off: 150 - 48 and 120 - 48.
  expect(drawn()!.style.transform).toBe('translate(102px, 72px)')
  const canvas = drawn()!.querySelector('canvas')!
  expect(canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height).data.some(Boolean)).toBe(true)

  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'a' }))
  expect([isDrawn(), isSystemCursorHidden()]).toEqual([false, false])
})

test('Out of reach it lingers, gives the system pointer back, and goes at the next move', async () => {
  move(150, 120)
  await expect.poll(isDrawn).toBe(true)
  move(400, 120)
  // The system pointer returns only once the linger time of 500 ms has passed since the last pull.
  await expect.poll(isSystemCursorHidden, { timeout: 5000 }).toBe(false)
  expect(isDrawn()).toBe(true)
  move(401, 120)
  expect(isDrawn()).toBe(false)
})

test('Touch, and elements with a pointer of their own, keep what they have', async () => {
  move(150, 120, 'touch')
  // That nothing appears can't be polled for, so a fixed wait gives several frames the chance to
  // draw.
  await new Promise(resolve => setTimeout(resolve, 100))
  expect(isDrawn()).toBe(false)

  document.querySelector<HTMLElement>('#orb')!.style.cursor = 'pointer'
  move(120, 120)
  await new Promise(resolve => setTimeout(resolve, 100))
  expect([isDrawn(), isSystemCursorHidden()]).toEqual([false, false])
})
