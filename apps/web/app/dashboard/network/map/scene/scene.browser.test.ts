/*
 * Runs the whole scene on the built-in atlas kit in a real page and checks the elements that it
 * leaves there. The setup opens a map in a container of fixed size and returns helpers that query
 * that container afresh at each call. Fades run on a fake clock that the tests move forward by
 * hand; what doesn't depend on that clock alone is polled with a long timeout.
 */
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { atlasKit } from '../atlas/atlas-kit.ts'
import type { MapPoint } from '../data/map-point.ts'
import { cameraOf, readViewport, regionFor } from '../mapkit/viewport.ts'
import { buildMovePairs } from '../moves/move-pairs.ts'
import { clusterData, move, point } from '../testing/sample-points.ts'
import type { Camera } from '../view/camera.ts'
import type { Lens } from '../view/lens.ts'
import { openMap } from './open-map.ts'
import { createScene, type SceneProps } from './scene.ts'

const LONDON = point('ana', 51.5072, -0.1276, { locationCity: 'London' })
/**
 * The uneven decimals and the fractional zoom would reveal any rounding on the way to the map and
 * back.
 */
const OVER_LONDON = { latitude: 51.50721, longitude: -0.12763, zoom: 4.37 }

function setUp(camera: Camera, whenTileReady = async () => {}) {
  const container = document.body.appendChild(document.createElement('div'))
  // The map needs a container with a size, or `openMap` returns null. The odd width puts the
  // centre at 400.5 px, between two pixels.
  container.style.cssText = 'position: relative; width: 801px; height: 500px'
  const time = createFakeTime()
  const stage = openMap(atlasKit, container, camera, true)!
  const listeners = {
    onTileEnter() {},
    onTileLeave() {},
    onPin() {},
    onEmptyTap() {},
    onCamera: vi.fn<(camera: Camera) => void>(),
  }
  const scene = createScene(stage, { decodePhoto: async () => true, whenTileReady }, time, () => listeners)
  // The scene goes first, while its container is still in the page.
  onTestFinished(() => {
    scene.destroy()
    container.remove()
  })
  // Each call builds a new `lensData` object, so the scene takes it as new data even when the
  // points are the same.
  const show = (lens: Lens, points: MapPoint[], props: Partial<SceneProps> = {}) =>
    scene.update({
      lensData: { lens, clusters: clusterData(points) },
      pairs: [],
      picked: new Set(),
      pinnedKey: null,
      self: null,
      isDark: true,
      isMotionReduced: true,
      ...props,
    })
  const find = (selector: string) => [...container.querySelectorAll(selector)]
  const current = () => cameraOf(readViewport(stage.map, container)!)
  return { ...stage, time, scene, listeners, show, find, current, tiles: () => find('.zenqo-map-tile') }
}

/**
 * Nine decimals leave room only for the floating-point error of converting a camera to a region
 * and back.
 */
const closeTo = ({ latitude, longitude, zoom }: Camera) => ({
  latitude: expect.closeTo(latitude, 9),
  longitude: expect.closeTo(longitude, 9),
  zoom: expect.closeTo(zoom, 9),
})

test('the built-in map keeps a camera exactly, within the zoom that it allows', () => {
  const { map, container, current, listeners } = setUp(OVER_LONDON)
  expect(current()).toEqual(closeTo(OVER_LONDON))
  const moved = { ...OVER_LONDON, longitude: 3.00001 }
  map.setRegionAnimated(regionFor(atlasKit, moved, container)!, false)
  expect(listeners.onCamera).toHaveBeenLastCalledWith(closeTo(moved))

  // A thousandth of a degree asks for a far closer view than allowed, and the map must stop at
  // zoom 9.
  map.setRegionAnimated({ center: LONDON, span: { latitudeDelta: 0.001, longitudeDelta: 0.001 } }, false)
  expect(current().zoom).toBeCloseTo(9)
  map.setRegionAnimated(regionFor(atlasKit, { ...moved, zoom: 0 }, container)!, false)
  // Zoomed out fully, the map must end at one whole turn of longitude and not show more than that.
  expect(map.region.span.longitudeDelta).toBeCloseTo(360)
})

test('a tile that comes back while it fades keeps its element, also when its photo arrived meanwhile', async () => {
  // Holds the resolver of the latest wait, so the test decides when the photo arrives.
  let photoArrives = () => {}
  const { show, tiles, time } = setUp(OVER_LONDON, () => new Promise(resolve => (photoArrives = resolve)))
  show('people', [LONDON])
  show('people', [])
  // The photo arrives while the tile is leaving, so the tile must not be added: 100 ms into the
  // fade of 120 ms there is still none.
  photoArrives()
  await time.advance(100)
  expect(tiles()).toEqual([])
  // The tile comes back 20 ms before its removal and its photo is ready, so it must appear without
  // another wait.
  show('people', [LONDON])
  const [element] = tiles()
  expect(element?.ariaLabel).toBe('London, 1 person')

  show('people', [])
  await time.advance(100)
  show('people', [LONDON])
  // Long past the 120 ms of the fade: a removal that was still scheduled would have taken the tile
  // away by now.
  await time.advance(500)
  expect(tiles()[0]).toBe(element)
  show('people', [])
  await time.advance(120)
  expect(tiles()).toEqual([])
})

test('new data waits for the end of a gesture', async () => {
  const { show, scene, find } = setUp(OVER_LONDON)
  show('people', [])
  // The wheel event starts a gesture, so the data passed next has to wait and the list of tiles is
  // still empty right after it.
  find('.zenqo-atlas')[0]!.dispatchEvent(new WheelEvent('wheel', { deltaY: -100, clientX: 400, clientY: 250 }))
  show('people', [LONDON])
  expect(scene.renderedTiles.getState()).toEqual([])
  await expect.poll(() => scene.renderedTiles.getState(), { timeout: 20_000 }).toHaveLength(1)
})

test('heat replaces the faces and the own position at once', async () => {
  const { show, find, tiles, time } = setUp(OVER_LONDON)
  show('people', [LONDON], { self: LONDON })
  // No time passes, but the promise for the photo gets its turn. The two elements are one tile and
  // the marker of the own position.
  await time.advance(0)
  expect(find('.zenqo-map-tile, .zenqo-map-pulse')).toHaveLength(2)
  show('heat', [LONDON], { self: LONDON })
  // The clock hasn't moved since the change of lens, so this holds only if both are removed
  // without fading.
  expect([tiles(), find('.zenqo-map-pulse')]).toEqual([[], []])
  await expect.poll(() => find('img[src^="data:image/png"]').length, { timeout: 20_000 }).toBeGreaterThan(0)
})

test('over the Pacific both ends of a move and both halves of its line are in view', async () => {
  // The centre lies between the two ends: 139.65 is 45.35 degrees to its west, across the
  // antimeridian, and -122.42 is 52.58 degrees to its east.
  const { show, find, tiles, time, container } = setUp({ latitude: 40, longitude: -175, zoom: 2 })
  const pairs = buildMovePairs([move('bo', 0, { fromLat: 35.68, fromLng: 139.65, toLat: 37.77, toLng: -122.42 })])
  show('moved', [point('bo', 37.77, -122.42)], { pairs })
  await time.advance(0)
  const drawn = [...tiles(), ...find('.zenqo-map-origin, .leaflet-overlay-pane path')]
  const { left, right } = container.getBoundingClientRect()
  const isInView = (rect: DOMRect) => rect.left > left && rect.right < right
  // The four are the tile at the destination, the marker at the origin and the two paths of the
  // split line. A missing or extra element changes the length and fails too.
  expect(drawn.map(element => isInView(element.getBoundingClientRect()))).toEqual([true, true, true, true])
})
