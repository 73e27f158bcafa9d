import { mercatorY } from '../../geometry/projection.ts'
import { BLEED_PX, GRID_PX, type TileAddress } from '../grid.ts'
import type { Palette } from '../palettes.ts'
import { EXTENT, type GroundIndex } from './world-shapes.ts'

/** Image pixels for each layout pixel: sharp on a dense display, and on a plain one while a tile is scaled up. */
const RESOLUTION = 2
const SHALLOWS_WIDTHS_PX = [16, 9, 4]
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

export function paintTile(index: GroundIndex, address: TileAddress, palette: Palette): ImageBitmap {
  const side = (GRID_PX + BLEED_PX) * RESOLUTION
  const canvas = new OffscreenCanvas(side, side)
  const context = canvas.getContext('2d', { alpha: false })!
  const { land, borders } = tracePaths(index, address)
  function stroke(path: Path2D, color: string, widthPx: number) {
    Object.assign(context, {
      strokeStyle: color,
      lineWidth: widthPx * UNITS_PER_PX,
      lineJoin: 'round',
      lineCap: 'round',
    })
    context.stroke(path)
  }

  context.fillStyle = palette.sea
  context.fillRect(0, 0, side, side)
  context.scale(RESOLUTION / UNITS_PER_PX, RESOLUTION / UNITS_PER_PX)
  for (const width of SHALLOWS_WIDTHS_PX) stroke(land, palette.shallows, width)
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
