/*
 * Checks moves from the period filter, through the lines they share, to the rail views built from
 * them, along with the geometry of the arcs. Ages count back from one fixed NOW, so the expected
 * labels and orders don't depend on the clock.
 */
import { expect, test } from 'vitest'
import { arcPath, distanceKm, splitAtAntimeridian, trimArrival } from '../geometry/great-circle.ts'
import { pixelDistance } from '../geometry/projection.ts'
import { listRows } from '../../place/list-rows.ts'
import { movedListView, movedPlaceView, moveIdsOf } from '../panels/place-views.ts'
import { clusterData, move, point } from '../testing/sample-points.ts'
import { buildTiles } from '../tiles/tiles.ts'
import { arrivalPoints, newestMoves } from '../view/lens-data.ts'
import { buildMovePairs, linesToDraw } from './move-pairs.ts'
import { agoLabel, movesInPeriod } from './moves.ts'

const NOW = Date.UTC(2026, 5, 1)
const ago = (days: number) => NOW - days * 86_400_000
const [TOKYO, SAN_FRANCISCO] = [point('', 35.68, 139.65), point('', 37.77, -122.42)]

test('a period keeps its moves newest first, and undated ones only in the longest', () => {
  // The move of exactly 7 days ago sits on the limit, which is inclusive; the one of 8 days falls
  // outside.
  const moves = [move('undated', null), move('old', ago(8)), move('new', ago(7))]
  expect(movesInPeriod(moves, 7, NOW).map(({ contactId }) => contactId)).toEqual(['new'])
  expect(movesInPeriod(moves, 90, NOW).map(({ contactId }) => contactId)).toEqual(['new', 'old', 'undated'])
})

// Days are floored and weeks are rounded: 18 / 7 is 2.57, which reads as 3 weeks. A date in the
// future gives a negative count and still reads as today.
test.for([
  [-1, 'today'],
  [1.5, 'yesterday'],
  [13, '13 days ago'],
  [18, '3 weeks ago'],
] as const)('a move of %s days reads "%s"', ([days, label]) => expect(agoLabel(ago(days), NOW)).toBe(label))

test('moves share the line of their route, and the lines are capped', () => {
  // Each index has its own starting latitude, so there are 70 separate lines. The twin shares the
  // start of c69, the oldest move, and its newer date lifts that pair from last to first.
  const routes = Array.from({ length: 70 }, (_, index) => move(`c${index}`, ago(index + 1), { fromLat: index }))
  const pairs = buildMovePairs([...routes, move('twin', ago(0), { fromLat: 69 })])
  expect(pairs[0]).toMatchObject({ moveIds: ['c69', 'twin'], newest: NOW, fromLabel: 'Berlin' })

  const count = (picked: string[], filters = {}) =>
    linesToDraw(pairs, new Set(picked), { sameTile: () => false, endInView: () => true, ...filters }).length
  expect(count([])).toBe(60)
  expect(count([], { endInView: () => false })).toBe(0)
  // Picked lines ignore whether an end is in view, but have their own cap of 12.
  expect(
    count(
      routes.map(({ contactId }) => contactId),
      { endInView: () => false },
    ),
  ).toBe(12)
  // A pick that matches no pair still dims every line, so nothing is drawn.
  expect(count(['nobody'])).toBe(0)
  expect(count(['twin'], { sameTile: () => true })).toBe(0)
})

test('an arc over the Pacific bends north, and is cut at the antimeridian', () => {
  const path = arcPath(TOKYO, SAN_FRANCISCO)
  const length = path.slice(1).reduce((sum, next, index) => sum + distanceKm(path[index]!, next), 0)
  // A precision of -2 allows a difference of up to 50 km.
  expect(length).toBeCloseTo(8277, -2)
  const [west, east, ...more] = splitAtAntimeridian(path)
  expect(more).toEqual([])
  expect(west!.at(-1)).toEqual({ latitude: east![0]!.latitude, longitude: 180 })
  expect(east![0]).toEqual({ latitude: expect.closeTo(48, 0), longitude: -180 })
})

test.for([1, 9])('at zoom %s a line ends at the edge of its tile', zoom => {
  // The callback holds while a point is more than 26 pixels from the arrival, so the trimmed path
  // has to end within half a pixel of that distance.
  const path = trimArrival(arcPath(TOKYO, SAN_FRANCISCO), at => pixelDistance(at, SAN_FRANCISCO, zoom) > 26)
  expect(pixelDistance(path.at(-1)!, SAN_FRANCISCO, zoom)).toBeCloseTo(26, 0)
})

test('somebody who moved twice arrives once, from the newest move, and has two rows with their own keys', () => {
  const byId = new Map([point('ana', 51.5, -0.1), point('bo', 59.9, 10.7)].map(item => [item.id, item]))
  // Ana's newest move gives her arrival row, from Berlin and not from Rome. Bo starts at the
  // tile's latitude but lives elsewhere, so he counts as having left; without a toLabel, his
  // destination comes from label.
  const periodMoves = [
    move('ana', ago(2)),
    move('bo', ago(3), { fromLat: 51.5, fromLabel: 'London', toLabel: null, label: 'Oslo, Norway' }),
    move('ana', ago(20), { fromLabel: 'Rome', toLabel: 'Berlin' }),
  ]
  const model = { byId, periodMoves, movesById: newestMoves(periodMoves), period: 30, now: NOW } as const
  const data = clusterData(arrivalPoints(model.movesById, byId))
  const [tile] = buildTiles({ ...data, visible: [-5, 50, 5, 55], query: [-5, 50, 5, 55], level: 6 })
  const place = movedPlaceView({ tile: tile!, holdsOrigin: ({ latitude }) => latitude === 51.5 }, model, () => {})
  expect(place).toMatchObject({
    title: 'London',
    subline: '1 arrived, 1 left · last 30 days',
    sections: [{ rows: [{ title: 'from Berlin · 2 days ago' }] }, { rows: [{ title: 'to Oslo · 3 days ago' }] }],
  })
  expect(moveIdsOf(place, model.movesById)).toEqual(['ana', 'bo'])

  const list = movedListView({ ...model, moves: { moves: periodMoves, status: 'ready', retry() {} } }, () => {})
  expect(listRows(list.sections[0]!.rows).map(({ key, moveId }) => `${key} ${moveId}`)).toEqual([
    'move:ana ana',
    'move:bo bo',
    'move:ana:1 ana',
  ])
  // The full list singles out no lines, though its rows carry move ids.
  expect(moveIdsOf(list, model.movesById)).toEqual([])
})
