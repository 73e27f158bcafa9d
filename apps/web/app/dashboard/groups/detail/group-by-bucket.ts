import { createFeedDateLabel } from '../../feed/date-label.ts'

/** Runs of consecutive items with the same date label. A pinned item stands under its date too. */
export function groupByBucket<Item extends { timestamp: Date }>(items: readonly Item[], zone?: string, now = Date.now) {
  const labelOf = createFeedDateLabel(zone, now)
  const buckets: { label: string; items: [Item, ...Item[]] }[] = []
  for (const item of items) {
    const label = labelOf({ isPinned: false, timestamp: item.timestamp })
    const last = buckets.at(-1)
    if (last?.label === label) last.items.push(item)
    else buckets.push({ label, items: [item] })
  }
  return buckets
}
