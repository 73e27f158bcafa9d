import type { Box } from '../geometry/boxes.ts'

// These mirror `markers.css`: the box of a marker must match what it draws.
export const FACE_PX = 40
const FACE_OVERLAP_PX = 14
const FACE_RING_PX = 2
const BADGE_GAP_PX = 6
const BADGE_EXTRA_PX = 18
export const BADGE_HEIGHT_PX = 23
const CAPTION_GAP_PX = 4
const CAPTION_HEIGHT_PX = 21
const CAPTION_EXTRA_PX = 16
const BADGE_FONT = '600 12px "Inter Variable", sans-serif'
const CAPTION_FONT = '500 11.5px "Inter Variable", sans-serif'

export interface MarkerParts {
  faces: number
  badge: string | null
  caption: string | null
}

type TextMeasurer = (text: string, font: string) => number

export const estimateTextWidth: TextMeasurer = (text, font) =>
  text.length * Number(/([\d.]+)px/.exec(font)?.[1] ?? 12) * 0.62

/** Measures on one canvas, or estimates where there is none. */
export function measureTextWidth(): TextMeasurer {
  let context: CanvasRenderingContext2D | null | undefined
  return (text, font) => {
    context ??= globalThis.document?.createElement('canvas').getContext('2d')
    if (!context) return estimateTextWidth(text, font)
    context.font = font
    return context.measureText(text).width
  }
}

export const textWidth = measureTextWidth()

/** Relative to the marker's anchor, which is its bottom center. */
export function markerBox({ faces, badge, caption }: MarkerParts, measure = estimateTextWidth): Box {
  const portraits = faces === 0 ? 0 : FACE_PX + (faces - 1) * (FACE_PX - FACE_OVERLAP_PX)
  const row = portraits + (badge ? BADGE_GAP_PX + measure(badge, BADGE_FONT) + BADGE_EXTRA_PX : 0)
  const width = Math.max(row + 2 * FACE_RING_PX, caption ? measure(caption, CAPTION_FONT) + CAPTION_EXTRA_PX : 0)
  const height = FACE_PX + (caption ? CAPTION_GAP_PX + CAPTION_HEIGHT_PX : 0)
  return { left: -width / 2, right: width / 2, top: -(height + FACE_RING_PX), bottom: caption ? 0 : FACE_RING_PX }
}
