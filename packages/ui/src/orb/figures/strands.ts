/*
 * Samples each strand at evenly spaced heights of the unit sphere, then tilts and projects every
 * sample into a dot.
 */
import type { Frame } from '../frame.ts'
import type { OrbOptions } from '../options.ts'
import { project, range, tilt, TURN } from './sphere.ts'

/** Strands that wind around one another inside a sphere. */
export const strands = (size: number, seconds: number, { strandN, segs, dotR }: OrbOptions): Frame =>
  range(strandN).flatMap(strand =>
    range(segs).map(seg => {
      // The half step keeps y off the poles: 4 segs give 0.75, 0.25, -0.25 and -0.75.
      const y = 1 - (2 * (seg + 0.5)) / segs
      const angle = y * 2.6 + seconds * 1.3 + (TURN * strand) / strandN
      const width = Math.sqrt(1 - y * y)
      return project(size, tilt({ x: width * Math.cos(angle), y, z: width * Math.sin(angle) }, 0.2), dotR)
    }),
  )
