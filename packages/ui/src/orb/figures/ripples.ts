import type { Frame } from '../frame.ts'
import type { OrbOptions } from '../options.ts'
import { project, range, TURN } from './sphere.ts'

/** Rings around the middle that swell and bend, as water does under a voice. */
export const ripples = (size: number, seconds: number, { rings, lonDensity, dotR, wave, swell }: OrbOptions): Frame =>
  range(rings).flatMap(ring => {
    const share = (ring + 1) / rings
    const beat = Math.sin(seconds * 1.9 - share * 2.2)
    const count = Math.max(4, Math.round(lonDensity * share))
    return range(count).map(index => {
      const angle = (TURN * index) / count + ring * 0.3
      const bend = Math.sin(angle * 3 + seconds * 3.1) * Math.sin(angle * 2 - seconds * 1.7)
      const radius = share * (1 - wave - swell + swell * beat + wave * bend)
      const point = { x: radius * Math.cos(angle), y: radius * Math.sin(angle), z: 0.55 + 0.45 * beat }
      return project(size, point, dotR)
    })
  })
