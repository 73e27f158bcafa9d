import { expect, onTestFinished, test } from 'vitest'
import { runPageOrbs } from './page-orbs.ts'

function addCanvas(data: Record<string, string>): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  Object.assign(canvas.dataset, data)
  document.body.append(canvas)
  onTestFinished(() => canvas.remove())
  return canvas
}

const pixels = (canvas: HTMLCanvasElement) =>
  canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height).data
const isDrawn = (canvas: HTMLCanvasElement) => pixels(canvas).some(Boolean)

test('Marked canvases move, also those that come later, and the others are left alone', async () => {
  const early = addCanvas({ orb: '' })
  const plain = addCanvas({ size: '40' })
  onTestFinished(runPageOrbs())
  await expect.poll(() => isDrawn(early)).toBe(true)
  const first = early.toDataURL()
  await expect.poll(() => early.toDataURL() !== first).toBe(true)

  const late = addCanvas({ orb: 'working', size: '40', tint: '255,0,0' })
  await expect.poll(() => isDrawn(late)).toBe(true)
  expect(late.getBoundingClientRect().width).toBe(40)
  const data = pixels(late)
  expect(data.some((value, index) => index % 4 === 0 && value > 200)).toBe(true)
  expect(data.some((value, index) => index % 4 === 1 && value > 0)).toBe(false)
  expect(plain.width).toBe(300)
})

test('A fixed moment shows one picture; in steps, the second half of a second is still', async () => {
  const fixed = addCanvas({ orb: 'working', t: '1.2' })
  const same = addCanvas({ orb: 'working', t: '1.2' })
  const early = addCanvas({ orb: 'working', t: '3.5', step: '1' })
  const late = addCanvas({ orb: 'working', t: '3.9', step: '1' })
  onTestFinished(runPageOrbs())
  await expect.poll(() => isDrawn(late)).toBe(true)
  expect(fixed.toDataURL()).toBe(same.toDataURL())
  expect(early.toDataURL()).toBe(late.toDataURL())
  expect(early.toDataURL()).not.toBe(fixed.toDataURL())
})
