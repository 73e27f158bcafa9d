/*
 * Checks how the map's view is read from an address, which source the opening camera follows and
 * how a camera survives storage. The tests call the plain functions directly, without rendering
 * the map.
 */
import { expect, test } from 'vitest'
import { openingCamera, type OpeningInputs, readStoredCamera, writeStoredCamera } from './camera.ts'
import { initialMapView, nearParam } from './view-state.ts'

// The rejected points each break one rule: latitude 86 is beyond 85, the pattern allows no space,
// and seven decimals are one too many. A valid point opens at zoom 8, and an unknown lens falls
// back to 'people'.
test.for([
  ['near=48.85,2.35&lens=heat', '48.8500,2.3500', 'heat'],
  ['near=-33.8688,151.2093&lens=changes', '-33.8688,151.2093', 'moved'],
  ['near=86,2&lens=constructor', null, 'people'],
  ['near=48, 2', null, 'people'],
  ['near=48.1234567,2', null, 'people'],
  ['', null, 'people'],
] as const)('the address "%s" opens near %s with the lens %s', ([query, near, lens]) => {
  const view = initialMapView(new URLSearchParams(query))
  expect([nearParam(view), view.lens, view.camera?.zoom]).toEqual([near, lens, near ? 8 : undefined])
})

const at = (latitude: number, longitude = 0) => ({ latitude, longitude })
const NOTHING = { linked: null, remembered: null, self: null, isSelfPending: false, contacts: [], isLoading: false }

// Each case overrides NOTHING. A linked zoom of 20 is clamped to 9. Latitudes 50 and 52 share a
// cell and outvote -30, so the center is their mean, 51, even while contacts still load.
test.for<[string, Partial<OpeningInputs>, object | null]>([
  ['a link', { linked: { ...at(1), zoom: 20 }, remembered: { ...at(2), zoom: 3 } }, { ...at(1), zoom: 9 }],
  ['the last visit', { remembered: { ...at(2), zoom: 3 }, self: at(3) }, { ...at(2), zoom: 3 }],
  ['the own location', { self: at(3), contacts: [at(4)] }, { ...at(3), zoom: 4 }],
  ['a pending own location', { isSelfPending: true, contacts: [at(4)] }, null],
  ['the densest cell', { contacts: [at(-30), at(50), at(52)], isLoading: true }, { ...at(51), zoom: 4 }],
  ['loading contacts', { isLoading: true }, null],
  ['nothing', {}, { ...at(20), zoom: 2 }],
])('the opening camera follows %s', ([, inputs, camera]) => {
  expect(openingCamera({ ...NOTHING, ...inputs })).toEqual(camera)
})

test('a camera is remembered for its member alone, and a damaged one is ignored', () => {
  const values = new Map<string, string>()
  // Map's set needs its map as `this`, hence the bind.
  const storage = { getItem: (key: string) => values.get(key) ?? null, setItem: values.set.bind(values) }
  writeStoredCamera('ana:w', { ...at(5), zoom: 12 }, storage)
  expect([readStoredCamera('ana:w', storage), readStoredCamera('bo:w', storage)]).toEqual([{ ...at(5), zoom: 9 }, null])
  // In turn: broken JSON, a camera without zoom, and a zoom above the schema's limit, which is
  // rejected and not clamped.
  for (const text of ['{', '{"latitude":5,"longitude":0}', '{"latitude":5,"longitude":0,"zoom":23}']) {
    values.set('zenqo:map-camera:ana:w', text)
    expect(readStoredCamera('ana:w', storage)).toBeNull()
  }
})
