/*
 * Runs one table of sizes, causes and scopes through the layout function. `toMatchObject` compares
 * just the fields that a row names, so a row shows what sets its case apart.
 */
import { expect, test } from 'vitest'
import { emptyStateGeometry } from './empty-state-geometry.ts'

// For the page, the centred place is (600 - 200) / 2 = 200, and 8% of the height, 48, is taken
// off: 152. The low object is purely centred: (50 - 26) / 2 = 12.
test.each([
  ['a table cell', [400, 50, 0, 'empty', 'surface'], { cell: true, compact: true }],
  ['a low object', [400, 50, 26, 'unavailable', 'object'], { cell: false, top: 12 }],
  ['a narrow panel', [250, 400, 0, 'empty', 'surface'], { compact: true, title: 13, top: 0 }],
  ['a filtered list', [800, 600, 20, 'filtered', 'surface'], { row: true, title: 13.5, top: 20 }],
  ['a page', [800, 600, 200, 'empty', 'surface'], { level: 'page', title: 32, top: 152, gutter: 40 }],
  ['a narrower page', [700, 600, 200, 'empty', 'surface'], { gutter: 28 }],
  ['a panel', [700, 600, 200, 'empty', 'region'], { level: 'panel', title: 22, gutter: 26 }],
  ['a low page', [800, 240, 100, 'empty', 'surface'], { level: 'panel', top: 32 }],
  ['nothing measured yet', [0, 0, 0, 'empty', 'surface'], { cell: false, compact: false, top: 32 }],
] as const)('%s', (_, [width, height, block, cause, scope], geometry) => {
  expect(emptyStateGeometry(width, height, block, cause, scope)).toMatchObject(geometry)
})
