import type { LoadedRows } from './window-anchor.ts'

export interface LoadedWindow<Item> extends Omit<LoadedRows, 'ids'> {
  items: readonly Item[]
}

interface Exceptions<Item> {
  /** Whether the user has just made or changed the row here. It shows in its new place at once. */
  isOwn?: (item: Item) => boolean
  /** What a row shows that has gone, but keeps its place. */
  keepGone?: ((item: Item) => Item | undefined) | undefined
}

/**
 * The next rows, without those that would push others down. Rows that have gone leave at once, and the others show what they
 * hold now. Returns `next` itself where nothing moves, and for another part of the list.
 */
export function holdPlaces<Item extends { id: string }>(
  shown: LoadedWindow<Item>,
  next: LoadedWindow<Item>,
  { isOwn = () => false, keepGone }: Exceptions<Item> = {},
): LoadedWindow<Item> {
  const nextById = new Map(next.items.map(item => [item.id, item]))
  const own = new Set(next.items.filter(isOwn))
  const held = shown.items.filter(({ id }) => !own.has(nextById.get(id)!))
  const left = held.map(item => nextById.get(item.id) ?? keepGone?.(item))
  const lastLeft = left.findLastIndex(item => item !== undefined)
  // The rows after the last one that is left may only have been pushed out of the window.
  const items = held.flatMap((item, index) => left[index] ?? (index > lastLeft ? [item] : []))
  for (const item of own) {
    // Behind the row that it follows there, or else at the top.
    const previous = next.items.slice(0, next.items.indexOf(item)).findLast(other => items.includes(other))
    items.splice(previous ? items.indexOf(previous) + 1 : 0, 0, item)
  }
  const isSteady = next.items.every(({ id }, index) => index >= items.length || items[index]?.id === id)
  if (shown.offset !== next.offset || isSteady) return next
  return { items, offset: shown.offset, total: shown.total - (shown.items.length - items.length) }
}
