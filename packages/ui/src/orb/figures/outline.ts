import type { Frame } from '../frame.ts'
import type { OrbOptions } from '../options.ts'
import { project, range, TURN } from './sphere.ts'

const CORNERS = [3, 4, 6, 60]
const SHAPE_SECONDS = 1.5

/** An outline that turns from a triangle into a square, a hexagon and a circle. */
export function outline(size: number, seconds: number, { iconD, dotR }: OrbOptions): Frame {
  const clock = seconds / SHAPE_SECONDS
  const shape = Math.floor(clock)
  const change = ease(Math.min(1, (clock - shape) * 1.6))
  const [from, to] = [CORNERS[shape % CORNERS.length]!, CORNERS[(shape + 1) % CORNERS.length]!]
  return [1, 0.55].flatMap((scale, layer) => {
    const count = Math.max(6, Math.round(iconD * scale))
    return range(count).map(index => {
      const angle = (TURN * index) / count
      const radius = scale * (reach(angle, from) * (1 - change) + reach(angle, to) * change)
      const turned = angle + seconds * 0.5 * (layer === 0 ? 1 : -1) - TURN / 4
      return project(size, { x: radius * Math.cos(turned), y: radius * Math.sin(turned), z: 1 - layer * 0.7 }, dotR)
    })
  })
}

/** How far the rim of a regular shape with that many corners lies from its centre in one direction. */
function reach(angle: number, corners: number): number {
  const side = TURN / corners
  return Math.cos(side / 2) / Math.cos((angle % side) - side / 2)
}

const ease = (share: number) => share * share * (3 - 2 * share)
