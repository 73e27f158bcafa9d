import { expect, test } from 'vitest'
import { createWindowPlace } from './window-place.ts'

/** A list of which the rows from `offset` on are loaded. */
function createList(ids: string, offset = 0, total = ids.length) {
  const list = {
    ids: [...ids],
    offset,
    total,
    active: true,
    canScroll: true,
    top: null as string | null,
    requested: null as number | null,
    request: (index: number) => void (list.requested = index),
    scroll(index: number, relative: number) {
      if (list.canScroll) list.top = `${index}+${relative}`
      return list.canScroll
    },
    load: (rows: string, from = 0) => Object.assign(list, { ids: [...rows], offset: from }),
  }
  const place = createWindowPlace(() => list)
  return { list, place }
}

test.each([
  ['two rows came above it', 'xyabcde', '4+7'],
  ['it has gone, and the row after it takes its place', 'abde', '2+7'],
  ['it has gone with all that followed', 'ab', '1+7'],
  ['all that was there has gone', 'uvw', '2+7'],
])('a row is found again when %s', (_, rows, top) => {
  const { list, place } = createList('abcde')
  list.scroll(2, 7)
  place.observe(2, 7)
  list.load(rows)
  list.total = rows.length
  // The list reports what it shows now before the place is restored.
  place.observe(2, 7)
  place.restore()
  expect(list.top).toBe(top)
})

test('a place beyond the loaded rows is asked for first, and waits for the list to be laid out', () => {
  const { list, place } = createList('abc', 0, 9)
  place.restoreSaved({ index: 7, relative: 3, id: 'h', following: [], preceding: [] })
  expect([list.requested, list.top]).toEqual([7, null])
  list.load('ghi', 6)
  list.canScroll = false
  place.restore()
  // What the list shows until then is not where the user was.
  place.observe(6, 0)
  list.canScroll = true
  place.restore()
  expect(list.top).toBe('7+3')
  expect(place.capture()).toMatchObject({ index: 7, relative: 3, id: 'h' })
})

test('a list whose top row stays where it is does not scroll, so that the user can', () => {
  const { list, place } = createList('abcde')
  place.observe(2, 7)
  list.load('abcdef')
  place.restore()
  place.restoreSaved(place.capture()!)
  expect(list.top).toBeNull()
})
