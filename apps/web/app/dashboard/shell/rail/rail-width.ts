import { pageStorage, type PageStorage, readText, writeText } from '@zenqo/ui/appearance/page-storage.ts'
import { useMemo, useState } from 'react'
import type { RailClass } from './rail-layout.ts'

/** In CSS pixels. */
export const RAIL_SIZES: Readonly<Record<RailClass, { min: number; max: number; initial: number }>> = {
  entity: { min: 340, max: 480, initial: 340 },
  collection: { min: 400, max: 560, initial: 460 },
  reader: { min: 560, max: 720, initial: 680 },
  agent: { min: 380, max: 560, initial: 440 },
  chat: { min: 300, max: 300, initial: 300 },
}
const MAX_WINDOW_SHARE = 0.62

const storageKey = (railClass: RailClass) => `zenqo:context-panel-width:${railClass}`

export function readPersistedWidth(railClass: RailClass, storage: PageStorage | null = pageStorage()): number {
  const { min, max, initial } = RAIL_SIZES[railClass]
  const stored = Number.parseInt(readText(storage, storageKey(railClass)) ?? '', 10)
  return Number.isNaN(stored) ? initial : Math.min(max, Math.max(min, stored))
}

export const writePersistedWidth = (railClass: RailClass, width: number): void =>
  void writeText(pageStorage(), storageKey(railClass), String(width))

export function draggedWidth(railClass: RailClass, pointerX: number, windowWidth: number): number {
  const { min, max } = RAIL_SIZES[railClass]
  return Math.min(max, Math.floor(windowWidth * MAX_WINDOW_SHARE), Math.max(min, Math.round(windowWidth - pointerX)))
}

/** A dragged width holds for this mount even when it can't be stored. */
export function useRailWidth(railClass: RailClass): [number, (width: number) => void] {
  const [dragged, setDragged] = useState<Partial<Record<RailClass, number>>>({})
  const stored = useMemo(() => readPersistedWidth(railClass), [railClass])
  return [dragged[railClass] ?? stored, width => setDragged(widths => ({ ...widths, [railClass]: width }))]
}
