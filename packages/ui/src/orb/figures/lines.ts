import type { Frame } from '../frame.ts'
import type { OrbOptions } from '../options.ts'
import { project, range } from './sphere.ts'

/** Lines of a text that is being written, one after the other, and then begun again. */
export function lines(size: number, seconds: number, { lanes, segs, dotR }: OrbOptions): Frame {
  // The page is full for a moment before it fades.
  const written = ((seconds * 0.55) % 1.3) * lanes
  const fade = Math.min(1, Math.max(0, (1.3 - written / lanes) / 0.15))
  return range(lanes).flatMap(lane => {
    const y = ((lane + 0.5) / lanes) * 2 - 1
    const half = Math.sqrt(1 - y * y)
    const count = Math.max(2, Math.round(segs * half))
    return range(count).map(seg => {
      const x = half * (((seg + 0.5) / count) * 2 - 1)
      const isWritten = Math.min(1, Math.max(0, (written - lane) * count - seg))
      return project(size, { x, y, z: 1 }, dotR * (0.7 + 0.3 * isWritten), 0.16 + 0.84 * isWritten * fade)
    })
  })
}
