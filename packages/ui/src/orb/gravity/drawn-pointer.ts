/*
 * Keeps a fixed, click-through element on the page and repaints its canvas on each draw. A draw
 * eases trail, bend and well from their last values towards the current pull, then paints the bent
 * sprite with its fading copies behind it and moves the element so that the hotspot lies on the
 * pointer. The easing state lives in the closure and survives hide(), so a fresh start also needs
 * reset(). Options and positions come in CSS pixels and are multiplied by the canvas scale just
 * before painting.
 */
import { bendSprite } from './bend-sprite.ts'
import type { GravityOptions } from './gravity-options.ts'
import { displayScale, readSprite, type LoadedSprite, type PointerSprite } from './pointer-sprite.ts'
import type { Point } from './pull.ts'

/** Room around the picture for its trail, in CSS pixels. */
const PAD = 48
const PASSES = 10
/**
 * Bounds the per-pixel work of the bend: a display at scale 4 still gets 3 canvas pixels per CSS
 * pixel.
 */
const MAX_SCALE = 3
const LAYER = 2147483001

interface Stroke {
  readonly loaded: LoadedSprite
  readonly options: GravityOptions
  /** The pull, 0 to 1. */
  readonly pull: number
  /**
   * Time since the previous frame; it keeps the easing independent of the frame rate.
   */
  readonly seconds: number
  readonly pointer: Point
  /** Where the pull comes from. */
  readonly centre: Point
}

export interface DrawnPointer {
  readonly isShown: boolean
  draw(stroke: Stroke): void
  hide(): void
  /** Forgets how far the pointer was bent and where it was drawn to. */
  reset(): void
  remove(): void
}

/**
 * Buffers sized for one sprite at one scale. They are kept between draws and replaced together, so
 * their dimensions agree.
 */
interface Canvases {
  readonly visible: CanvasRenderingContext2D
  readonly scratch: CanvasRenderingContext2D
  readonly bent: CanvasRenderingContext2D
  readonly buffer: ImageData
  readonly pixels: ImageData
  readonly scale: number
  readonly sprite: PointerSprite
}

interface Box {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

/** The pointer that the page draws: a picture that bends towards a point and leaves a trail that way. */
export function createDrawnPointer(): DrawnPointer | null {
  const element = document.createElement('div')
  const visible = contextOf(document.createElement('canvas'))
  // Nothing has been added to the page yet, so there is nothing to undo.
  if (!visible) return null
  element.className = 'thinking-orb-gravity-cursor'
  element.setAttribute('aria-hidden', 'true')
  element.style.cssText = `position:fixed;top:0;left:0;display:none;pointer-events:none;z-index:${LAYER};will-change:transform`
  visible.canvas.style.display = 'block'
  element.append(visible.canvas)
  document.body.append(element)

  let canvases: Canvases | null = null
  let [trail, bend] = [0, 0]
  let well: Point | null = null

  return {
    get isShown() {
      return element.style.display !== 'none'
    },
    draw({ loaded, options, pull, seconds, pointer, centre }) {
      const { sprite } = loaded
      const scale = Math.min(MAX_SCALE, displayScale())
      // A change of scale or sprite makes all buffers stale. When `canvases` is null the first
      // comparison is already true, so the second never reads from null. If prepare fails, the
      // next draw tries again.
      if (canvases?.scale !== scale || canvases.sprite !== sprite) canvases = prepare(visible, loaded, scale)
      if (!canvases) return

      const force = pull ** options.curve
      // Covers a share of the remaining gap that depends on elapsed time. With smoothing 0.3 the
      // time constant is 0.012 + 0.042 = 0.054 s, so a 16 ms frame closes about 26% of it.
      const follow = 1 - Math.exp(-seconds / (0.012 + options.smoothing * 0.14))
      trail += (options.strength * force - trail) * follow
      bend += (options.deform * force - bend) * follow
      const handover = 1 - Math.exp(-seconds / (0.05 + options.handover * 0.6))
      // The first draw after a reset takes the centre as it is; later ones glide towards it, so a
      // switch to another element doesn't make the bend jump.
      well = well ? { x: well.x + (centre.x - well.x) * handover, y: well.y + (centre.y - well.y) * handover } : centre

      paint(canvases, loaded, options, { trail: trail * scale, bend: bend * scale }, offset(well, pointer))
      element.style.transform = `translate(${(pointer.x - sprite.hotX - PAD).toFixed(2)}px, ${(pointer.y - sprite.hotY - PAD).toFixed(2)}px)`
      element.style.display = 'block'
    },
    hide() {
      element.style.display = 'none'
    },
    reset() {
      ;[trail, bend] = [0, 0]
      well = null
    },
    remove: () => element.remove(),
  }
}

function prepare(visible: CanvasRenderingContext2D, loaded: LoadedSprite, scale: number): Canvases | null {
  const { sprite } = loaded
  const pixels = readSprite(loaded, scale)
  const scratch = contextOf(document.createElement('canvas'))
  const bent = contextOf(document.createElement('canvas'))
  if (!pixels || !scratch || !bent) return null
  const width = Math.ceil((sprite.width + 2 * PAD) * scale)
  const height = Math.ceil((sprite.height + 2 * PAD) * scale)
  // Setting the size also clears a canvas and resets its context state, so this has to come before
  // any drawing.
  for (const { canvas } of [visible, scratch, bent]) Object.assign(canvas, { width, height })
  visible.canvas.style.width = `${sprite.width + 2 * PAD}px`
  visible.canvas.style.height = `${sprite.height + 2 * PAD}px`
  return { visible, scratch, bent, buffer: new ImageData(width, height), pixels, scale, sprite }
}

/** Paints the bent picture, and behind it copies that are drawn out towards the well and fade. */
function paint(
  { visible, scratch, bent, buffer, pixels, scale }: Canvases,
  { sprite, picture }: LoadedSprite,
  options: GravityOptions,
  amounts: { trail: number; bend: number },
  toWell: Point,
): void {
  const pad = PAD * scale
  const size = { width: sprite.width * scale, height: sprite.height * scale }
  const hotspot = { x: pad + sprite.hotX * scale, y: pad + sprite.hotY * scale }
  const centre = { x: hotspot.x + toWell.x * scale, y: hotspot.y + toWell.y * scale }
  const direction = unit(toWell)
  // The body of the picture runs from its hotspot to the middle of its lower edge.
  const body = unit({ x: sprite.width / 2 - sprite.hotX, y: sprite.height - sprite.hotY })
  // 0 when the pull runs along the body or across it, up to 1 when it is directly opposed. With
  // squash 1.2 an opposed pull makes trail and bend 2.2 times as large.
  const against = Math.max(0, -(direction.x * body.x + direction.y * body.y))
  const trail = amounts.trail * (1 + options.squash * against)
  const bend = amounts.bend * (1 + options.squash * against)
  const box = workBox(visible.canvas, pad, size, { x: direction.x * trail, y: direction.y * trail }, bend)

  clear(bent)
  // A bend this small can't be seen, so the picture is drawn directly and the costly pass over its
  // pixels is skipped.
  if (bend > 0.01) {
    bendSprite(pixels, buffer, { pad, hotspot, centre, direction, amount: bend, taper: options.taper })
    bent.putImageData(buffer, 0, 0, box.x, box.y, box.width, box.height)
  } else {
    bent.drawImage(picture, pad, pad, size.width, size.height)
  }
  clear(visible)
  visible.drawImage(bent.canvas, 0, 0)
  if (trail <= 0.5) return

  // One gradient serves all passes: it stays fixed on the canvas while the copies shift beneath
  // it.
  const mask = trailMask(
    scratch,
    { x: pad + 0.42 * size.width, y: pad + 0.5 * size.height },
    direction,
    options.falloff * scale,
  )
  // Starts at the far end, where share is 1 and the opacity 0, so the trail fades out fully.
  // Halfway, at share 0.5, the opacity is 0.5 ** 1.6 × 0.9 ≈ 0.3.
  for (let pass = PASSES; pass > 0; pass--) {
    const share = pass / PASSES
    scratch.clearRect(box.x, box.y, box.width, box.height)
    copy(scratch, bent.canvas, box, { x: direction.x * trail * share, y: direction.y * trail * share })
    // Keeps the copy only as far as the mask is opaque, which removes the side that faces away
    // from the well.
    scratch.globalCompositeOperation = 'destination-in'
    scratch.fillStyle = mask
    scratch.fillRect(box.x, box.y, box.width, box.height)
    scratch.globalCompositeOperation = 'source-over'

    // Puts the copy under what is already painted, so the bent picture stays on top although it
    // was drawn first.
    visible.globalCompositeOperation = 'destination-over'
    visible.globalAlpha = (1 - share) ** 1.6 * 0.9
    if (options.blur > 0) visible.filter = `blur(${(options.blur * Math.sqrt(share) * scale).toFixed(2)}px)`
    copy(visible, scratch.canvas, box, { x: 0, y: 0 })
  }
  // The context is reused by the next draw, which must paint its bent picture unblurred, opaque
  // and with normal blending.
  visible.filter = 'none'
  visible.globalAlpha = 1
  visible.globalCompositeOperation = 'source-over'
}

/** The part of the canvas that the picture and its trail can touch. */
function workBox(
  canvas: HTMLCanvasElement,
  pad: number,
  size: { width: number; height: number },
  shift: Point,
  bend: number,
): Box {
  // The bend can move a pixel by up to `bend`, so the box grows by that much on every side, plus a
  // few pixels for soft edges: a bend of 19 gives 23.
  const margin = Math.ceil(Math.max(bend, 1)) + 4
  const x = Math.max(0, Math.floor(Math.min(pad, pad + shift.x) - margin))
  const y = Math.max(0, Math.floor(Math.min(pad, pad + shift.y) - margin))
  const right = Math.min(canvas.width, Math.ceil(Math.max(pad, pad + shift.x) + size.width + margin))
  const bottom = Math.min(canvas.height, Math.ceil(Math.max(pad, pad + shift.y) + size.height + margin))
  return { x, y, width: right - x, height: bottom - y }
}

/**
 * The ramp is `falloff` long in total, half on each side of `middle`. Past its ends the gradient
 * goes on with the end colours, so it covers the whole box.
 */
function trailMask(context: CanvasRenderingContext2D, middle: Point, direction: Point, falloff: number) {
  const [dx, dy] = [(direction.x * falloff) / 2, (direction.y * falloff) / 2]
  const mask = context.createLinearGradient(middle.x - dx, middle.y - dy, middle.x + dx, middle.y + dy)
  mask.addColorStop(0, 'transparent')
  mask.addColorStop(1, 'black')
  return mask
}

const copy = (to: CanvasRenderingContext2D, from: HTMLCanvasElement, { x, y, width, height }: Box, shift: Point) =>
  to.drawImage(from, x, y, width, height, x + shift.x, y + shift.y, width, height)

const clear = (context: CanvasRenderingContext2D) =>
  context.clearRect(0, 0, context.canvas.width, context.canvas.height)

const contextOf = (canvas: HTMLCanvasElement) => canvas.getContext('2d')

const offset = (to: Point, from: Point): Point => ({ x: to.x - from.x, y: to.y - from.y })

/**
 * A zero vector stays zero instead of turning into NaN, as when the well lies exactly on the
 * pointer.
 */
function unit({ x, y }: Point): Point {
  const length = Math.hypot(x, y) || 1
  return { x: x / length, y: y / length }
}
