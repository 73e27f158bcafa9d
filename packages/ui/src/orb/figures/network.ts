import type { Frame } from '../frame.ts'
import type { OrbOptions } from '../options.ts'
import { project, range, tilt, type Point } from './sphere.ts'

const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5))
const SIGNAL_SECONDS = 1.3

/** Places on a turning sphere, and signals that run from one to the next. */
export function network(size: number, seconds: number, { nodeN, signals, ghostN, nodeR, dotR }: OrbOptions): Frame {
  const nodes = range(nodeN).map(index => {
    const y = 1 - (2 * (index + 0.5)) / nodeN
    const angle = index * GOLDEN_ANGLE + seconds * 0.5
    const width = Math.sqrt(1 - y * y)
    return tilt({ x: width * Math.cos(angle), y, z: width * Math.sin(angle) }, 0.35)
  })
  const underWay = range(signals).flatMap(signal => {
    const clock = seconds / SIGNAL_SECONDS + signal / signals
    const trip = Math.floor(clock)
    // A step that shares no factor with the usual node counts leads a signal through all of them.
    const from = nodes[(signal * 3 + trip * 5) % nodeN]!
    const to = nodes[(signal * 3 + (trip + 1) * 5) % nodeN]!
    return range(ghostN).flatMap(ghost => {
      const way = (clock - trip) * 1.3 - ghost * (0.3 / ghostN)
      if (way < 0 || way > 1) return []
      return project(size, between(from, to, way), dotR, 1 - ghost / ghostN)
    })
  })
  return [...nodes.map(node => project(size, node, nodeR)), ...underWay]
}

/** The point on the sphere's surface that lies the share `way` along from one point to another. */
function between(from: Point, to: Point, way: number): Point {
  const x = from.x + (to.x - from.x) * way
  const y = from.y + (to.y - from.y) * way
  const z = from.z + (to.z - from.z) * way
  const length = Math.hypot(x, y, z) || 1
  return { x: x / length, y: y / length, z: z / length }
}
