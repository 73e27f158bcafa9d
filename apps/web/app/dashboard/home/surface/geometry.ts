import { useLayoutEffect, useState, type RefObject } from 'react'

// In pixels. At rest the column holds the head, the composer, a gap, the head line of the recents and their rows.
export const HOME_HEAD = 70
export const HOME_COMPOSER = 136
export const HOME_FRAME_HEIGHT = 848
const HOME_FILES_GAP = 52
const HOME_FILES_LINK = 34
const HOME_ROW = 60
const HOME_TOP = 128
const HOME_MIN_TOP = 24
const HOME_MIN_BOTTOM = 8
const HOME_MIN_ROWS = 2
const HOME_MAX_ROWS = 5
const FIXED = HOME_HEAD + HOME_COMPOSER + HOME_FILES_GAP + HOME_FILES_LINK

const clamp = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max)

/** How many recents fit a stage of that height, and where the column begins: centered, but never low. */
export function homeGeometry(stageHeight: number): { top: number; rows: number } {
  const room = stageHeight - HOME_MIN_TOP - FIXED - HOME_MIN_BOTTOM
  const rows = clamp(Math.floor(room / HOME_ROW), HOME_MIN_ROWS, HOME_MAX_ROWS)
  return { top: clamp(Math.floor((stageHeight - FIXED - rows * HOME_ROW) / 2), HOME_MIN_TOP, HOME_TOP), rows }
}

/** Keeps the last height while the element is hidden. */
export function useHeight(element: RefObject<HTMLElement | null>, fallback: number): number {
  const [height, setHeight] = useState(fallback)
  useLayoutEffect(() => {
    const target = element.current!
    const measure = () => void (target.offsetHeight > 0 && setHeight(target.offsetHeight))
    const observer = new ResizeObserver(measure)
    observer.observe(target)
    measure()
    return () => observer.disconnect()
  }, [element])
  return height
}
