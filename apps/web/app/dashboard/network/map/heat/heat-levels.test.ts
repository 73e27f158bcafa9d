/*
 * Pins the heat math at its seams: how a density becomes a color, and how tiles on either side of
 * the antimeridian agree on their shared border.
 */
import { expect, test } from 'vitest'
import { CELLS, GRID_CELLS, heatLevel, projectPlaces, rampColor, tileLevels } from './heat-levels.ts'

test.for([
  [1, [60, 90, 255, 130]],
  [10, [63, 221, 149, 194]],
  [9000, [235, 40, 40, 242]],
] as const)('a density of %s is drawn as %j', ([density, color]) => {
  const [red, green, blue, opacity] = rampColor(heatLevel(density))
  expect([red, green, blue, Math.round(opacity * 255)]).toEqual(color)
})

test('heat continues over the edge of a tile and over the antimeridian, and ends after 40 px', () => {
  const places = projectPlaces([1, 2, 0, Number.NaN].map(weight => ({ latitude: 0, longitude: 180, weight })))
  const [east, west] = [tileLevels(places, 3, 2, 2), tileLevels(places, 0, 2, 2)]
  // Row 1, column 1: the first cell inside the tile, past the border cells.
  const first = GRID_CELLS + 1
  expect(east[first + CELLS - 1]).toBeCloseTo(heatLevel(3), 2)
  expect(west[first]).toBe(east[first + CELLS - 1])
  // Centers of columns 10 and 11 lie 38 and 42 px from the place, either side of the 40 px radius.
  expect([west[first + 9]! > 0, west[first + 10]]).toEqual([true, 0])
  // Both tiles know the cells on either side of their border, so that smoothing them gives the same colors.
  expect([west[first - 1], west[first]]).toEqual([east[first + CELLS - 1], east[first + CELLS]])
})
