import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from '../testing/render.ts'
import { ThinkingOrb } from './thinking-orb.tsx'
import { WorkingOrb } from './working-orb.tsx'

test('An orb draws only while it can be seen', async () => {
  const draw = vi.fn(() => [])
  render(
    <div style={{ height: 5000 }}>
      <ThinkingOrb frame={draw} />
    </div>,
  )
  onTestFinished(() => window.scrollTo(0, 0))
  await expect.poll(() => drawsIn(3, draw)).toBeGreaterThan(0)

  window.scrollTo(0, 4000)
  await expect.poll(() => drawsIn(3, draw)).toBe(0)
  window.scrollTo(0, 0)
  await expect.poll(() => drawsIn(3, draw)).toBeGreaterThan(0)

  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  document.dispatchEvent(new Event('visibilitychange'))
  expect(await drawsIn(3, draw)).toBe(0)
  hidden.mockRestore()
  document.dispatchEvent(new Event('visibilitychange'))
  expect(await drawsIn(3, draw)).toBeGreaterThan(0)
})

test('A working orb stands still as soon as the person wants less motion', async () => {
  render(<WorkingOrb state="working" size={64} />)
  const canvas = document.querySelector('canvas')!
  onTestFinished(() => document.documentElement.removeAttribute('data-motion'))
  await expect.poll(() => changes(canvas)).toBe(true)
  document.documentElement.setAttribute('data-motion', 'reduced')
  await expect.poll(() => changes(canvas)).toBe(false)
  expect(canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height).data.some(Boolean)).toBe(true)
})

async function drawsIn(frames: number, draw: { mock: { calls: unknown[] } }): Promise<number> {
  await nextFrame()
  const before = draw.mock.calls.length
  for (let frame = 0; frame < frames; frame++) await nextFrame()
  return draw.mock.calls.length - before
}

async function changes(canvas: HTMLCanvasElement): Promise<boolean> {
  await nextFrame()
  const before = canvas.toDataURL()
  for (let frame = 0; frame < 5; frame++) await nextFrame()
  return canvas.toDataURL() !== before
}

const nextFrame = () => new Promise(resolve => requestAnimationFrame(resolve))
