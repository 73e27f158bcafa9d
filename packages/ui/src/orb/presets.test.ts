import { expect, test } from 'vitest'
import type { Dot } from './frame.ts'
import { LABELS, type OrbState } from './orb-state.ts'
import { scaleCounts, scaleRadii } from './options.ts'
import { MODE_FRAMES, resolvePreset, type OrbSize } from './presets.ts'

const SIZES: OrbSize[] = [20, 32, 64]

test.each(Object.keys(LABELS) as OrbState[])('Every dot of the "%s" figure lies inside its square', state => {
  for (const size of SIZES) {
    const { mode, opts } = resolvePreset(state, size)
    for (let seconds = 0; seconds < 30; seconds += 0.37) {
      const frame = MODE_FRAMES[mode](size, seconds, opts)
      expect(frame).not.toEqual([])
      expect(frame.filter(dot => !isInside(size, dot))).toEqual([])
    }
  }
})

test('A factor on the counts is shared by those that span a surface together', () => {
  const { opts } = resolvePreset('working', 64)
  const scaled = scaleCounts(opts, 4)
  expect([scaled.latRings, scaled.lonDensity, scaled.nodeN]).toEqual([
    opts.latRings * 2,
    opts.lonDensity * 2,
    opts.nodeN * 4,
  ])
  expect(scaleRadii(opts, 2)).toEqual({ ...opts, dotR: opts.dotR * 2, nodeR: opts.nodeR * 2 })
})

const isInside = (size: number, { x, y, radius, ink }: Dot) =>
  Math.min(x, y) - radius >= 0 && Math.max(x, y) + radius <= size && ink >= 0 && ink <= 1
