import type { Dot } from '../frame.ts'
import { radiusScale } from '../options.ts'

/** A point of the unit sphere; `z` points to the viewer. */
export interface Point {
  readonly x: number
  readonly y: number
  readonly z: number
}

export const TURN = 2 * Math.PI

/** How much of the square the sphere fills; the rest is room for dots at its rim. */
const FILL = 0.43
const RADIUS_POWER = 0.75

/** Where a point is seen in an orb of `size` px. Far dots are smaller and fainter than near ones. */
export function project(size: number, { x, y, z }: Point, radius: number, ink = 1): Dot {
  const near = (z + 1) / 2
  return {
    x: size * (0.5 + FILL * x),
    y: size * (0.5 + FILL * y),
    radius: radius * radiusScale(size, RADIUS_POWER) * (0.6 + 0.4 * near),
    ink: ink * (0.28 + 0.72 * near ** 1.4),
  }
}

/** The point turned around the horizontal axis. */
export function tilt({ x, y, z }: Point, angle: number): Point {
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
  return { x, y: y * cos - z * sin, z: y * sin + z * cos }
}

/** 0, 1, … up to `count`, without it. */
export const range = (count: number): number[] => Array.from({ length: count }, (_, index) => index)
