import { mercatorY } from '../../geometry/projection.ts'
import { BLEED_PX, GRID_PX, type TileAddress } from '../grid.ts'
import type { Palette } from '../palettes.ts'
import { BUFFER, EXTENT, type GroundIndex } from './world-shapes.ts'

/** Image pixels for each layout pixel: sharp on a dense display, and on a plain one while a tile is scaled up. */
const RESOLUTION = 2
const SHALLOWS_BLUR_PX = 4
/** The shallows are blurred at a fraction of the size, which costs far less than stroking every coast widely. */
const SHALLOWS_SCALE = 1 / 2
/** Keeps the work in this thread. The GPU is shared with the page, whose frames would wait for the coastlines. */
const ON_CPU = { willReadFrequently: true }
const UNITS_PER_PX = EXTENT / GRID_PX

/** The land's color fades from belt to belt, by latitude. */
const BELTS = [
  [78, 'polar'],
  [63, 'boreal'],
  [45, 'temperate'],
  [31, 'arid'],
  [19, 'arid'],
  [7, 'tropical'],
  [-10, 'tropical'],
  [-25, 'arid'],
  [-40, 'temperate'],
  [-66, 'polar'],
] as const

function tracePaths(index: GroundIndex, { x, y, z }: TileAddress) {
  const [land, borders] = [new Path2D(), new Path2D()]
  for (const shape of index.getTile(z, x, y)?.features ?? []) {
    if (shape.type === 1) continue
    const path = shape.type === 3 ? land : borders
    for (const line of shape.geometry) {
      line.forEach((point, at) => (at === 0 ? path.moveTo(...point) : path.lineTo(...point)))
    }
  }
  return { land, borders }
}

/** Covers the tile and its buffer, so that the glow runs on into the next tile. */
function blurredLand(land: Path2D, color: string): OffscreenCanvas {
  const scale = SHALLOWS_SCALE / UNITS_PER_PX
  const side = (EXTENT + 2 * BUFFER) * scale
  const context = new OffscreenCanvas(side, side).getContext('2d', ON_CPU)!
  Object.assign(context, { fillStyle: color, filter: `blur(${SHALLOWS_BLUR_PX * SHALLOWS_SCALE}px)` })
  context.setTransform(scale, 0, 0, scale, BUFFER * scale, BUFFER * scale)
  context.fill(land)
  return context.canvas
}

export function paintTile(index: GroundIndex, address: TileAddress, palette: Palette): ImageBitmap {
  const side = (GRID_PX + BLEED_PX) * RESOLUTION
  const canvas = new OffscreenCanvas(side, side)
  const context = canvas.getContext('2d', { ...ON_CPU, alpha: false })!
  const { land, borders } = tracePaths(index, address)
  function stroke(path: Path2D, color: string, widthPx: number) {
    Object.assign(context, {
      strokeStyle: color,
      lineWidth: widthPx * UNITS_PER_PX,
      lineJoin: 'bevel',
    })
    context.stroke(path)
  }

  context.fillStyle = palette.sea
  context.fillRect(0, 0, side, side)
  context.scale(RESOLUTION / UNITS_PER_PX, RESOLUTION / UNITS_PER_PX)
  context.drawImage(blurredLand(land, palette.shallows), -BUFFER, -BUFFER, EXTENT + 2 * BUFFER, EXTENT + 2 * BUFFER)
  // Under the land, which hides its inner half, and the cut where Antarctica's ends meet.
  stroke(land, palette.coast, 1.4)

  const worldTop = -address.y * EXTENT
  const belts = context.createLinearGradient(0, worldTop, 0, worldTop + 2 ** address.z * EXTENT)
  for (const [latitude, belt] of BELTS) belts.addColorStop(mercatorY(latitude), palette[belt])
  context.fillStyle = belts
  context.fill(land)
  stroke(borders, palette.border, 0.75)
  return canvas.transferToImageBitmap()
}
