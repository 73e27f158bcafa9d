import type { Frame } from '../frame.ts'
import type { OrbOptions } from '../options.ts'
import { project, range, tilt, TURN } from './sphere.ts'

/** Bodies that circle a common centre, each in a plane of its own and with a tail. */
export const orbits = (size: number, seconds: number, { orbitN, ghostN, dotR }: OrbOptions): Frame =>
  range(orbitN).flatMap(orbit => {
    const plane = (Math.PI * orbit) / orbitN
    const head = seconds * (1.5 + 0.22 * (orbit % 3)) + orbit * 2.4
    return range(ghostN + 1).map(ghost => {
      const angle = head - ghost * (TURN / (4 * ghostN))
      const flat = tilt({ x: Math.cos(angle), y: 0, z: Math.sin(angle) }, 0.5)
      const point = {
        x: flat.x * Math.cos(plane) - flat.y * Math.sin(plane),
        y: flat.x * Math.sin(plane) + flat.y * Math.cos(plane),
        z: flat.z,
      }
      const age = ghost / (ghostN + 1)
      return project(size, point, dotR * (1 - 0.7 * age), (1 - age) ** 1.4)
    })
  })
