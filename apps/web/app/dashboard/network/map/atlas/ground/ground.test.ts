/*
 * Checks the ground's shapes and place names against the real world atlas, without workers or a
 * canvas. The first test indexes an atlas and asks at known points whether land covers them; the
 * second runs the cities and country pieces through the label placement and compares the resulting
 * boxes.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { expect, test } from 'vitest'
import { boxesOverlap } from '../../geometry/boxes.ts'
import { mercatorX, mercatorY } from '../../geometry/projection.ts'
import { labelBox, parseCities, placeLabels } from './place-labels.ts'
import { countriesOf, EXTENT, type GroundIndex, indexGround, type WorldAtlas } from './world-shapes.ts'

const readAtlas = (scale: string): WorldAtlas => createRequire(import.meta.url)(`world-atlas/countries-${scale}.json`)

/** By the nonzero rule, as the tiles are filled. */
function isLand(index: GroundIndex, latitude: number, longitude: number, z = 5): boolean {
  // At z 5 Berlin's longitude 13.4 gives x = 193.4 / 360 * 32 = 17.19, so tile 17 and about 783 of
  // its 4096 units.
  const [x, y] = [mercatorX(longitude) * 2 ** z, mercatorY(latitude) * 2 ** z]
  const [px, py] = [(x % 1) * EXTENT, (y % 1) * EXTENT]
  const shapes = index.getTile(z, Math.floor(x), Math.floor(y))?.features ?? []
  let winding = 0
  for (const ring of shapes.flatMap(shape => (shape.type === 3 ? shape.geometry : []))) {
    // For the first point `at - 1` is -1, which takes the last one and so closes the ring.
    for (const [at, [x1, y1]] of ring.entries()) {
      const [x0, y0] = ring.at(at - 1)!
      // Counts edges that cross the point's row to its right, signed by direction. An end exactly
      // on the row belongs to one side only, so a shared corner isn't counted twice, and level
      // edges drop out before the division.
      if (y0 <= py !== y1 <= py && px < x0 + ((py - y0) / (y1 - y0)) * (x1 - x0)) winding += Math.sign(y1 - y0)
    }
  }
  return winding !== 0
}

test.for(['50m', '10m'])('shapes that cross longitude 180 leave no band over the %s map', scale => {
  const index = indexGround(readAtlas(scale))
  const land = {
    chukotka: [67, -177],
    siberia: [67, 177],
    berlin: [52.5, 13.4],
    antarctica: [-80, 20],
    wilkes: [-75, 130],
  }
  // The Norwegian Sea shares latitude 67 with both Siberian points, so a band drawn between them
  // would turn it into land.
  const sea = { norwegianSea: [67, 0], offFiji: [-16.5, -20], caspian: [42, 50.5], southernOcean: [-62, 20] }
  const found = Object.entries({ ...land, ...sea }).filter(([, [latitude, longitude]]) =>
    isLand(index, latitude!, longitude!),
  )
  // Land comes first in the merged object and filtering keeps the order, so a flooded land point
  // fails this as surely as a sea point found dry.
  expect(found.map(([name]) => name)).toEqual(Object.keys(land))
})

test('names appear larger first, and never overlap', () => {
  const cities = parseCities(readFileSync(new URL('../cities.tsv', import.meta.url), 'utf8'))
  const labels = placeLabels(countriesOf(readAtlas('50m')), cities)
  const first = (name: string) => labels.find(label => label.name === name)!
  expect(first('Berlin').minZ).toBeLessThan(first('Leipzig').minZ)
  // A precision of -2 allows a difference of just under 50 degrees.
  expect(first('Russia').longitude).toBeCloseTo(100, -2)
  for (const z of [3, 5, 7]) {
    // These levels lie below 8, where country names end, so both kinds compete for room.
    const boxes = labels.filter(({ minZ, maxZ }) => minZ <= z && z < maxZ).map(label => labelBox(label, z))
    expect(boxes.filter(a => boxes.some(b => a !== b && boxesOverlap(a, b)))).toEqual([])
  }
})
