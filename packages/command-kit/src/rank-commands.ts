import type { CommandItem } from './command.ts'

export const DEFAULT_PER_PROVIDER = 8
export const DEFAULT_TOTAL = 30

/** An item with what its provider says of itself. */
export type CommandCandidate<Intent = unknown> = CommandItem<Intent> & {
  providerLabel: string
  providerPriority: number
}

/** Rows under one heading, best first. */
export interface CommandGroup<Intent = unknown> {
  providerId: string
  label: string
  items: CommandCandidate<Intent>[]
}

/**
 * Takes the best items of each provider, those of important providers first, until there are enough. Groups stand in
 * the order of their best item, where an important provider's counts for more.
 */
export function rankCommandCandidates<Intent>(
  candidates: readonly CommandCandidate<Intent>[],
  maxItemsPerProvider = DEFAULT_PER_PROVIDER,
  maxTotalItems = DEFAULT_TOTAL,
): CommandGroup<Intent>[] {
  const byPriority = [...groupBy(candidates, ({ providerId }) => providerId).values()].toSorted(
    ([a], [b]) => b!.providerPriority - a!.providerPriority,
  )
  let room = Math.max(0, maxTotalItems)
  const groups: CommandGroup<Intent>[] = []
  for (const items of byPriority) {
    const taken = items.toSorted((a, b) => b.score - a.score).slice(0, Math.min(Math.max(0, maxItemsPerProvider), room))
    room -= taken.length
    for (const [label, rows] of groupBy(taken, item => item.group ?? item.providerLabel)) {
      groups.push({ providerId: rows[0]!.providerId, label, items: rows })
    }
  }
  return groups.toSorted((a, b) => weight(b) - weight(a))
}

const weight = <Intent>({ items: [best] }: CommandGroup<Intent>) => best!.score * (1 + best!.providerPriority / 100)

/** Groups in the order of their first item. */
function groupBy<Item, Key>(items: readonly Item[], keyOf: (item: Item) => Key): Map<Key, Item[]> {
  const groups = new Map<Key, Item[]>()
  for (const item of items) {
    const key = keyOf(item)
    const group = groups.get(key)
    if (group) group.push(item)
    else groups.set(key, [item])
  }
  return groups
}
