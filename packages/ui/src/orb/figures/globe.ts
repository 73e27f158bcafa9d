import type { Frame } from '../frame.ts'
import type { OrbOptions } from '../options.ts'
import { project, range, tilt, TURN } from './sphere.ts'

const TILT = 0.42

/** A turning globe of dots, with a beam that sweeps over it from side to side. */
export const globe = (size: number, seconds: number, { latRings, lonDensity, dotR, beam }: OrbOptions): Frame =>
  range(latRings).flatMap(ring => {
    const latitude = (Math.PI * (ring + 0.5)) / latRings
    const width = Math.sin(latitude)
    const count = Math.max(3, Math.round(lonDensity * width))
    return range(count).map(index => {
      const longitude = (TURN * index) / count + ring * 0.4
      const angle = longitude + seconds * 0.7
      const point = tilt({ x: width * Math.cos(angle), y: -Math.cos(latitude), z: width * Math.sin(angle) }, TILT)
      const lit = Math.exp(-(((point.x - Math.sin(seconds * 2)) / 0.35) ** 2))
      return project(size, point, dotR * (1 + beam * lit * 0.5), 1 - beam * 0.65 * (1 - lit))
    })
  })
