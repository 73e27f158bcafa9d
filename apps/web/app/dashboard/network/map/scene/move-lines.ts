/*
 * Draws an arc for each wanted move pair, with a marker at its origin, and keeps these map objects
 * between draws under the pair's key. A draw first cancels the frames of the one before, drops
 * lines that are no longer wanted, then reuses or makes the others and restyles them where needed.
 * Newly picked lines grow over the following animation frames, and two frames after the draw the
 * origin names are measured and chosen. The tiles passed in must be current, because they decide
 * where an arc ends and which origins get a ring. Stopping only cancels frames; the lines stay on
 * the map.
 */
import { type Box, wholeInside } from '../geometry/boxes.ts'
import { arcPath, splitAtAntimeridian, trimArrival } from '../geometry/great-circle.ts'
import { type LatLng, nearestTile, pixelDistance } from '../geometry/projection.ts'
import { boundsOfSpan, inBounds } from '../geometry/spans.ts'
import type { Annotation, PolylineOverlay } from '../mapkit/types.ts'
import { toCoordinate, type Viewport } from '../mapkit/viewport.ts'
import { labelPoint, type LineState, lineStyleOptions, linesToDraw, type MovePair } from '../moves/move-pairs.ts'
import { chooseEndLabels, endLabelBlockers } from '../tiles/fit-labels.ts'
import type { MapTile } from '../tiles/tiles.ts'
import { createOriginElement, originLabelOf, setOriginState } from './marker-elements.ts'
import type { Stage } from './open-map.ts'

/** A point this close to a tile belongs to it. */
export const TILE_HIT_PX = 26
const LINE_DRAW_MS = 400

interface DrawnLine {
  overlays: PolylineOverlay[]
  origin: Annotation
  originElement: HTMLElement
  /** Null before it is first styled. */
  state: LineState | null
  isDark: boolean
  /** When it began to be drawn from its origin; 0 for a line that appeared whole. */
  pickedAt: number
}

export interface LineInputs {
  pairs: readonly MovePair[]
  picked: ReadonlySet<string>
  tiles: readonly MapTile[]
  viewport: Viewport
  isDark: boolean
  isMotionReduced: boolean
}

export interface LineSurroundings {
  visibleArea(): Box
  tileMarkers(): readonly HTMLElement[]
}

/**
 * A new line has a null state, which equals no real one, so its first draw gives it a style even
 * if it is at rest.
 */
const lineNeedsRestyle = (line: DrawnLine, state: LineState, isDark: boolean) =>
  line.state !== state || line.isDark !== isDark

/** The arcs of the Moved lens, each with a marker at its origin. */
export function createMoveLines({ kit, map }: Stage, around: LineSurroundings) {
  // Holds a line exactly as long as its overlays and its origin are on the map, so both must be
  // changed together.
  const lines = new Map<string, DrawnLine>()
  let animationFrame = 0
  let namingFrame = 0

  // Does nothing for an unknown key, so `lineFor` can call it without knowing whether there is a
  // line.
  function remove(key: string) {
    const line = lines.get(key)
    if (!line) return
    map.removeOverlays(line.overlays)
    map.removeAnnotation(line.origin)
    lines.delete(key)
  }

  /** The pair's line, made again when its number of segments has changed. */
  function lineFor(pair: MovePair, segments: LatLng[][], isDark: boolean): DrawnLine {
    const existing = lines.get(pair.key)
    // `grow` pairs overlays with segments by index, so the two counts must agree. Without an
    // existing line the left side is undefined, which equals no length, and a line is made.
    if (existing?.overlays.length === segments.length) return existing
    remove(pair.key)
    const style = new kit.Style(lineStyleOptions('rest', isDark))
    const overlays = segments.map(points => new kit.PolylineOverlay(points, { style, enabled: false }))
    const originElement = createOriginElement()
    const origin = new kit.Annotation(toCoordinate(kit, pair.from), () => originElement, {
      enabled: false,
      calloutEnabled: false,
      collisionMode: kit.Annotation.CollisionMode.None,
    })
    map.addOverlays(overlays)
    map.addAnnotation(origin)
    // A line that is made again starts with a null state too, so if it is picked it grows from its
    // origin once more.
    const line = { overlays, origin, originElement, state: null, isDark, pickedAt: 0 }
    lines.set(pair.key, line)
    return line
  }

  /** Shows as much of each line as its time allows, so that a redraw in between doesn't cut the animation short. */
  function grow(growing: readonly { line: DrawnLine; segments: LatLng[][] }[]) {
    // The filter also does the drawing: it sets the points of each line passed in and keeps those
    // that need another frame.
    const unfinished = growing.filter(({ line, segments }) => {
      // A line picked 100 ms ago has t = 0.25. A `pickedAt` of 0 stands for a finished line and
      // gives 1 without looking at the clock.
      const t = line.pickedAt === 0 ? 1 : Math.min(1, (performance.now() - line.pickedAt) / LINE_DRAW_MS)
      for (const [index, points] of segments.entries()) {
        // At t = 0.25 a segment of 40 points shows its first 10. At least two are kept, as one
        // point makes no line. The halves of a split arc grow side by side, each by its own
        // length.
        line.overlays[index]!.points = points.slice(0, Math.max(2, Math.ceil(points.length * t)))
      }
      return t < 1
    })
    if (unfinished.length > 0) animationFrame = requestAnimationFrame(() => grow(unfinished))
  }

  function chooseNames(keys: readonly string[]) {
    const area = around.visibleArea()
    // The keys are those of the latest draw. Each still has its line, because a draw cancels the
    // naming frame before it removes any.
    const candidates = keys.flatMap(key => {
      const label = originLabelOf(lines.get(key)!.originElement)
      // An origin without a name gets no rectangle and so can't compete for room. A name that is
      // partly outside the visible area is left out as well.
      const rect = label.textContent ? label.getBoundingClientRect() : null
      return rect && wholeInside(rect, area) ? { key, rect } : []
    })
    const chosen = chooseEndLabels(candidates, endLabelBlockers(around.tileMarkers()))
    // Goes over all lines and not just the candidates, so that a name that has lost its place is
    // hidden again.
    for (const [key, { originElement }] of lines) originElement.classList.toggle('has-name', chosen.has(key))
  }

  function cancelFrames() {
    cancelAnimationFrame(animationFrame)
    cancelAnimationFrame(namingFrame)
  }

  function draw({ pairs, picked, tiles, viewport: { span, zoom }, isDark, isMotionReduced }: LineInputs) {
    // A pending frame still holds the segments and keys of the previous draw. If it ran later, it
    // would put old points back or look up a line that is gone.
    cancelFrames()
    const visible = boundsOfSpan(span)
    const tileAt = (point: LatLng) => nearestTile(point, tiles, zoom, TILE_HIT_PX)
    const wanted = linesToDraw(pairs, picked, {
      endInView: ({ from, to }) => inBounds(from, visible) || inBounds(to, visible),
      // Two ends that are far from any tile both give null, which must not count as sharing a
      // tile.
      sameTile: ({ from, to }) => tileAt(from) !== null && tileAt(from) === tileAt(to),
    })
    const keys = wanted.map(({ pair }) => pair.key)
    // Deleting the current key while iterating over a Map is well defined, so no copy of the keys
    // is needed.
    for (const key of lines.keys()) if (!keys.includes(key)) remove(key)

    const drawn = wanted.map(({ pair, state }) => {
      const arrival = tileAt(pair.to)
      // The test accepts points more than 26 px from the arrival tile, so that the line can end at
      // the tile's edge. Without a tile there, it accepts every point.
      const path = trimArrival(
        arcPath(pair.from, pair.to),
        at => !arrival || pixelDistance(at, arrival, zoom) > TILE_HIT_PX,
      )
      const segments = splitAtAntimeridian(path).map(points => points.map(point => toCoordinate(kit, point)))
      const line = lineFor(pair, segments, isDark)
      const isPicked = state === 'picked'
      const hasRing = tileAt(pair.from) === null
      // An origin that no tile stands for may be out of view, so its marker goes to the label
      // point on the path if there is one. Otherwise it sits at the true origin.
      line.origin.coordinate = toCoordinate(kit, (hasRing && labelPoint(path, visible)) || pair.from)
      setOriginState(line.originElement, { isPicked, hasRing, label: pair.fromLabel })
      if (lineNeedsRestyle(line, state, isDark)) {
        for (const overlay of line.overlays) overlay.style = new kit.Style(lineStyleOptions(state, isDark))
      }
      // Must come before the new state is stored, since it looks for a change. A line that stays
      // picked keeps its start time, so a redraw 100 ms into the growth goes on from a quarter.
      if (state !== line.state) line.pickedAt = isPicked && !isMotionReduced ? performance.now() : 0
      Object.assign(line, { state, isDark })
      return { line, segments }
    })
    grow(drawn)
    // The names are measured once they and the tiles are laid out.
    if (keys.length === 0) return
    // Both frames use the same variable, so cancelling works whichever of the two is pending.
    namingFrame = requestAnimationFrame(() => {
      namingFrame = requestAnimationFrame(() => chooseNames(keys))
    })
  }

  return { draw, stop: cancelFrames }
}
