import { encode } from 'uqr'
import { expect, test } from 'vitest'
import { qrLayout } from './qr-layout.ts'

const isFree = (row: number, column: number) =>
  !(row < 7 && (column < 7 || column > 13)) &&
  !(row > 13 && column < 7) &&
  !(row >= 8 && row <= 13 && column >= 8 && column <= 13)

test('a small code has its mark in the middle, and dots where it is dark around that and the corners', () => {
  const { width, modules, mark, dots } = qrLayout('sms:1')
  expect([width, modules]).toEqual([23, 21])
  expect(Object.values(mark).map(side => Math.round(side * 10) / 10)).toEqual([10.1, 9.9, 2.8, 3.2])

  const { data } = encode('sms:1', { ecc: 'H', border: 0 })
  const isDrawn = new Set(dots.map(({ cx, cy }) => `${cy - 1.5} ${cx - 1.5}`))
  data.forEach((cells, row) =>
    cells.forEach((dark, column) => expect(isDrawn.has(`${row} ${column}`)).toBe(dark && isFree(row, column))),
  )
})

test.each([
  ['sms:+442079460123', 7],
  ['sms:+442079460123&body=Hey%20Qiro!', 9],
])('%s leaves room for a mark of %i modules', (data, logo) => {
  expect(qrLayout(data).mark.width).toBeCloseTo(0.56 * logo)
})
