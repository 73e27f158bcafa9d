import type { LoadedRows } from './window-anchor.ts'

export interface LoadedWindow<Item> extends Omit<LoadedRows, 'ids'> {
  items: readonly Item[]
}

/**
 * The next rows, without those that would push others down. Rows that have gone leave at once, unless `keepGone` returns what
 * they show instead, and the others show what they hold now. Returns `next` itself where nothing moves, and for another part
 * of the list.
 */
export function holdPlaces<Item extends { id: string }>(
  shown: LoadedWindow<Item>,
  next: LoadedWindow<Item>,
  keepGone?: (item: Item) => Item | undefined,
): LoadedWindow<Item> {
  const nextById = new Map(next.items.map(item => [item.id, item]))
  const left = shown.items.map(item => nextById.get(item.id) ?? keepGone?.(item))
  const lastLeft = left.findLastIndex(item => item !== undefined)
  // The rows after the last one that is left may only have been pushed out of the window.
  const items = shown.items.flatMap((item, index) => left[index] ?? (index > lastLeft ? [item] : []))
  const isSteady = next.items.every(({ id }, index) => index >= items.length || items[index]?.id === id)
  if (shown.offset !== next.offset || isSteady) return next
  return { items, offset: shown.offset, total: shown.total - (shown.items.length - items.length) }
}
