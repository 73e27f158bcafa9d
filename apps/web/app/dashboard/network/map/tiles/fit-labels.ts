import type { Stop } from '@zenqo/contracts/time.ts'
import { type Box, boxesOverlap, moveBox } from '../geometry/boxes.ts'
import { BADGE_HEIGHT_PX, FACE_PX } from './marker-box.ts'

const MAX_END_LABELS = 5
const SETTLE_FRAMES = 30
const BADGE = '.zenqo-map-count'
const CAPTION = '.zenqo-map-caption'

interface Shift {
  dx: number
  dy: number
}

/** The least shift that brings the box inside the area; null when that is more than the allowance. */
export function fitInside(box: Box, area: Box, allowance: { x: number; y: number }): Shift | null {
  const dx = Math.max(0, area.left - box.left) - Math.max(0, box.right - area.right)
  const dy = Math.max(0, area.top - box.top) - Math.max(0, box.bottom - area.bottom)
  return Math.abs(dx) <= allowance.x && Math.abs(dy) <= allowance.y ? { dx, dy } : null
}

/** Without a shift the label is hidden. The shift is kept on the element, so that the next pass can take it off. */
export function apply(label: HTMLElement, shift: Shift | null) {
  const { dx, dy } = shift ?? { dx: 0, dy: 0 }
  Object.assign(label.dataset, { dx, dy })
  label.style.visibility = shift ? '' : 'hidden'
  label.style.transform = dx || dy ? `translate(${dx}px, ${dy}px)` : ''
}

/** The label may move sideways by `widthShare` of its width, and up or down by `maxDy` pixels. */
function planShift(label: HTMLElement, area: Box, { widthShare, maxDy }: { widthShare: number; maxDy: number }) {
  const rect = label.getBoundingClientRect()
  const unshifted = moveBox(rect, -Number(label.dataset['dx'] ?? 0), -Number(label.dataset['dy'] ?? 0))
  return { label, shift: fitInside(unshifted, area, { x: rect.width * widthShare, y: maxDy }) }
}

/** Nudges badges and captions into the area, or hides them. Returns how many markers aren't laid out yet. */
export function fitMarkerLabels(markers: readonly HTMLElement[], area: Box): number {
  const laidOut = markers.filter(marker => marker.offsetWidth > 0 && marker.offsetHeight > 0)
  // All reads come before all writes, so that a pass costs one layout.
  const planned: { label: HTMLElement; shift: Shift | null }[] = []
  for (const marker of laidOut) {
    const badge = marker.querySelector<HTMLElement>(BADGE)
    const caption = marker.querySelector<HTMLElement>(CAPTION)
    if (badge) planned.push(planShift(badge, area, { widthShare: 1, maxDy: (FACE_PX - BADGE_HEIGHT_PX) / 2 }))
    if (caption) planned.push(planShift(caption, area, { widthShare: 0.5, maxDy: 0 }))
  }
  for (const { label, shift } of planned) apply(label, shift)
  return markers.length - laidOut.length
}

/** Runs `fit` on every frame, until it has returned 0 on `settleFrames` of them, or anything else on four times as many. */
export function fitUntilSettled(
  fit: () => number,
  frame: (step: () => void) => number,
  cancel: (handle: number) => void,
  settleFrames = SETTLE_FRAMES,
): Stop {
  let [settled, waiting] = [0, 0]
  let handle = frame(function step() {
    if (fit() === 0) settled++
    else waiting++
    if (settled < settleFrames && waiting < 4 * settleFrames) handle = frame(step)
  })
  return () => cancel(handle)
}

/** The container's box, up to where the cover begins. */
export function visibleMapArea(container: Element, cover: Element | null): Box {
  const { left, top, right, bottom } = container.getBoundingClientRect()
  const coverLeft = cover?.getBoundingClientRect().left ?? right
  return { left, top, right: coverLeft > left ? Math.min(right, coverLeft) : right, bottom }
}

export const endLabelBlockers = (markers: readonly HTMLElement[]): Box[] =>
  markers
    .flatMap(marker => [marker, ...marker.querySelectorAll(`${CAPTION}, ${BADGE}`)])
    .map(element => element.getBoundingClientRect())

/** The keys of the first candidates that overlap neither a blocker nor each other. */
export function chooseEndLabels(
  candidates: readonly { key: string; rect: Box }[],
  blockers: readonly Box[],
  max = MAX_END_LABELS,
) {
  const chosen = new Set<string>()
  const taken = [...blockers]
  for (const { key, rect } of candidates) {
    if (chosen.size >= max) break
    if (rect.right <= rect.left || taken.some(other => boxesOverlap(rect, other))) continue
    chosen.add(key)
    taken.push(rect)
  }
  return chosen
}
