import type { GravityOptions } from './gravity-options.ts'

export interface Point {
  readonly x: number
  readonly y: number
}

/** An element that pulls at the pointer. */
export interface Attractor {
  readonly element: Element
  readonly options: GravityOptions
}

export interface Pull {
  readonly attractor: Attractor
  readonly centre: Point
  /** 0 at the end of the reach, 1 from the rim inwards. */
  readonly strength: number
}

/** The pull of the nearest element within reach; of two that are as near, that of the one attached first. */
export function nearestPull(attractors: Iterable<Attractor>, { x, y }: Point): Pull | null {
  let nearest: Pull | null = null
  let nearestEdge = Infinity
  for (const attractor of attractors) {
    const { element, options } = attractor
    if (!element.isConnected) continue
    const box = element.getBoundingClientRect()
    if (box.width === 0) continue
    const radius = Math.min(box.width, box.height) / 2
    const centre = { x: box.left + box.width / 2, y: box.top + box.height / 2 }
    const range = radius + options.reach
    if (Math.abs(x - centre.x) > range || Math.abs(y - centre.y) > range) continue

    const edge = Math.hypot(x - centre.x, y - centre.y) - radius
    if (edge > options.reach || edge >= nearestEdge) continue
    const closeness = 1 - Math.max(0, edge) / options.reach
    nearestEdge = edge
    nearest = { attractor, centre, strength: closeness * closeness * (3 - 2 * closeness) }
  }
  return nearest
}
