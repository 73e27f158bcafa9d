import { matchesMedia, REDUCED_MOTION_QUERY } from '../../appearance/media-query.ts'
import { paintFrame } from '../frame.ts'
import type { OrbState } from '../orb-state.ts'
import { MODE_FRAMES, resolvePreset, type OrbSize } from '../presets.ts'
import { STILL_SECONDS } from '../run-orb.ts'

const SCAN_MS = 400
const MAX_PIXEL_RATIO = 3
/** How long a step takes to fade over into the next one. */
const STEP_FADE_SECONDS = 0.35

/**
 * Moves every canvas that carries `data-orb`, also those that come later. `data-size`, `data-preset`, `data-tint`
 * ("17,170,255"), `data-t` (one fixed moment) and `data-step` ("1": one picture a second) shape an orb. The answer
 * stops them all.
 */
export function runPageOrbs(): () => void {
  const orbs = new Map<HTMLCanvasElement, (seconds: number) => void>()
  const isStill = matchesMedia(REDUCED_MOTION_QUERY)

  const scan = () => {
    for (const canvas of document.querySelectorAll<HTMLCanvasElement>('canvas[data-orb]')) {
      if (!orbs.has(canvas)) orbs.set(canvas, orbOf(canvas))
    }
  }
  const step = () => {
    const now = isStill ? STILL_SECONDS : performance.now() / 1000
    for (const [canvas, draw] of orbs) {
      if (canvas.isConnected) draw(now)
      else orbs.delete(canvas)
    }
    pending = requestAnimationFrame(step)
  }

  scan()
  const scanning = setInterval(scan, SCAN_MS)
  let pending = requestAnimationFrame(step)
  return () => {
    clearInterval(scanning)
    cancelAnimationFrame(pending)
  }
}

/** Sizes the canvas and gives what draws its orb at a moment. */
function orbOf(canvas: HTMLCanvasElement): (seconds: number) => void {
  const { orb, size: sizeText = 20, preset: presetText = 20, tint: tintText, t: fixed, step } = canvas.dataset
  const size = Number(sizeText)
  const presetSize = Number(presetText) as OrbSize
  const { mode, speed, opts } = resolvePreset((orb || 'connecting') as OrbState, presetSize)
  const [r = 0, g = 0, b = 0] = tintText?.split(',').map(Number) ?? []
  const tint = tintText ? { r, g, b } : undefined

  const ratio = Math.min(MAX_PIXEL_RATIO, globalThis.devicePixelRatio || 1)
  const scale = (ratio * size) / presetSize
  canvas.width = canvas.height = Math.round(size * ratio)
  canvas.style.width = canvas.style.height = `${size}px`

  return seconds => {
    const context = canvas.getContext('2d')
    if (!context) return
    const moment = fixed === undefined ? seconds : Number(fixed)
    const paint = (at: number, opacity: number) => {
      context.globalAlpha = opacity
      paintFrame(context, MODE_FRAMES[mode](presetSize, at * speed, opts), true, tint)
    }
    context.setTransform(scale, 0, 0, scale, 0, 0)
    context.clearRect(0, 0, presetSize, presetSize)
    if (step === '1') {
      const picture = Math.floor(moment)
      const shown = Math.min(1, (moment - picture) / STEP_FADE_SECONDS)
      paint(picture - 1, 1 - shown)
      paint(picture, shown)
    } else {
      paint(moment, 1)
    }
    context.globalAlpha = 1
  }
}
