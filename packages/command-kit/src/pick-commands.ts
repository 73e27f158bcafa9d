/*
 * Asks the registered providers that suit the current mode and turns their answers into ranked
 * groups. `pick` filters a snapshot of the registry, queries those providers side by side and adds
 * to each item what the ranking needs to know of its provider. An abort outweighs the answers,
 * even when they have all arrived.
 */
import type { CommandContext, CommandItem, CommandProvider } from './command.ts'
import { type CommandGroup, DEFAULT_PER_PROVIDER, DEFAULT_TOTAL, rankCommandCandidates } from './rank-commands.ts'

export interface PickResult<Intent> {
  groups: CommandGroup<Intent>[]
  empty: boolean
  /** The query that these are the results of. */
  query: string
  aborted: boolean
}

/** Asks every provider of the mode at once, and waits for the slowest. One that fails counts as having no items. */
export async function pick<Intent, Db>({
  registry,
  query,
  ctx,
  signal,
  maxItemsPerProvider = DEFAULT_PER_PROVIDER,
  maxTotalItems = DEFAULT_TOTAL,
}: {
  registry: { getSnapshot(): readonly CommandProvider<Intent, Db>[] }
  query: string
  ctx: CommandContext<Db>
  signal: AbortSignal
  maxItemsPerProvider?: number
  maxTotalItems?: number
}): Promise<PickResult<Intent>> {
  // A provider without `isActive` counts as active. The list stays fixed during the wait, whatever
  // is registered meanwhile.
  const providers = registry
    .getSnapshot()
    .filter(({ modes, isActive }) => modes.includes(ctx.mode) && (isActive?.(ctx) ?? true))
  const answers = await Promise.all(providers.map(provider => safeQuery(provider, query, ctx, signal)))
  if (signal.aborted) return { groups: [], empty: true, query, aborted: true }

  // `Promise.all` keeps the order of the providers, so `place` finds the matching answer. The
  // provider's fields come after the spread and so replace an item's own `providerId`.
  const candidates = providers.flatMap(({ id, label, priority }, place) =>
    answers[place]!.map(item => ({ ...item, providerId: id, providerLabel: label, providerPriority: priority })),
  )
  const groups = rankCommandCandidates(candidates, maxItemsPerProvider, maxTotalItems)
  return { groups, empty: groups.length === 0, query, aborted: false }
}

async function safeQuery<Intent, Db>(
  provider: CommandProvider<Intent, Db>,
  query: string,
  ctx: CommandContext<Db>,
  signal: AbortSignal,
): Promise<CommandItem<Intent>[]> {
  try {
    // The `await` matters: without it a rejected promise would leave the function past the `catch`
    // and make the whole `pick` fail.
    return signal.aborted ? [] : await provider.query(query, ctx, signal)
  } catch {
    return []
  }
}
