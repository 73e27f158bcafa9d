/*
 * Checks the registry and `pick` together, from registration to the ranked groups. Fake providers
 * answer with fixed rows, `ask` registers them and picks, and `shown` cuts the result down to
 * headings and titles that are easy to compare. The last test drives the registry alone, since it
 * is about registration and its notifications.
 */
import { expect, test } from 'vitest'
import type { CommandContext, CommandItem, CommandProvider } from './command.ts'
import { createCommandRegistry } from './command-registry.ts'
import { pick } from './pick-commands.ts'

const CONTEXT: CommandContext = {
  route: '/dashboard/home',
  workspaceId: 'w',
  mode: 'global',
  db: null,
  selection: null,
  mentionCompanies: false,
  timezone: 'UTC',
}

type Row = [title: string, score: number, group?: string]
const provider = (id: string, priority: number, rows: Row[], more: Partial<CommandProvider> = {}): CommandProvider => ({
  id,
  label: id,
  priority,
  modes: ['global'],
  // `providerId` doesn't matter here, because `pick` overwrites it with the provider's own id.
  // `group` is left out when the row has none, so the heading falls back to the provider's label.
  query: () =>
    rows.map(([title, score, group]): CommandItem => ({
      id: `${id}:${title}`,
      providerId: '',
      title,
      score,
      ...(group !== undefined && { group }),
      intent: null,
    })),
  ...more,
})

async function ask(
  providers: CommandProvider[],
  options: { mode?: CommandContext['mode']; signal?: AbortSignal } = {},
) {
  // A fresh registry for each call, so providers of an earlier call can't be asked again or clash
  // by id.
  const registry = createCommandRegistry<CommandProvider>()
  for (const each of providers) registry.register(each)
  const ctx = { ...CONTEXT, mode: options.mode ?? 'global' }
  return pick({ registry, query: 'x', ctx, signal: options.signal ?? new AbortController().signal })
}
const shown = ({ groups }: Awaited<ReturnType<typeof ask>>) =>
  groups.map(({ label, items }) => [label, ...items.map(({ title }) => title)])

test('a group of higher priority ranks above a slightly better match', async () => {
  const people = provider('People', 80, [['Archie', 0.95]])
  const actions = provider('Actions', 85, [['Archive', 0.95]])
  const navigate = provider('Navigate', 70, [
    ['Home', 0.4],
    ['Inbox', 1],
  ])
  // Registered in another order than expected, so only the ranking can produce the result. A group
  // weighs its best score times 1 + priority / 100: Actions 0.95 × 1.85 = 1.7575, People 0.95 ×
  // 1.8 = 1.71, Navigate 1 × 1.7 = 1.7.
  const ask1 = shown(await ask([navigate, people, actions]))
  expect(ask1).toEqual([
    ['Actions', 'Archive'],
    ['People', 'Archie'],
    ['Navigate', 'Inbox', 'Home'],
  ])
})

test('a provider gives at most 8 items, and all together 30', async () => {
  const rows = Array.from({ length: 12 }, (_, number): Row => [`${number}`, 0.5])
  // Three providers use up 24 of the 30 places, so p60 gets the remaining 6 of its 8. Nothing is
  // left for p50, and a provider without items forms no group.
  const providers = [50, 90, 80, 70, 60].map(priority => provider(`p${priority}`, priority, rows))
  const answer = shown(await ask(providers))
  expect(answer.map(([label, ...items]) => [label, items.length])).toEqual([
    ['p90', 8],
    ['p80', 8],
    ['p70', 8],
    ['p60', 6],
  ])
})

test('items with two headings form two groups, ranked by their best item', async () => {
  const times = provider('Times', 50, [
    ['Tonight', 0.6, 'Quick'],
    ['Friday', 0.99, 'Detected'],
    ['Later', 0.5, 'Quick'],
  ])
  // Both groups share priority 50, so their best scores decide: 0.99 × 1.5 = 1.485 against 0.6 ×
  // 1.5 = 0.9.
  expect(shown(await ask([times]))).toEqual([
    ['Detected', 'Friday'],
    ['Quick', 'Tonight', 'Later'],
  ])
})

test('providers of other modes and inactive ones are skipped, and a failing one gives no items', async () => {
  const providers = [
    provider('broken', 90, [], { query: () => Promise.reject(new Error('no')) }),
    provider('resting', 90, [['A', 1]], { isActive: () => false }),
    provider('times', 90, [['B', 1]], { modes: ['snooze'] }),
    provider('good', 10, [['C', 1]]),
  ]
  expect(shown(await ask(providers))).toEqual([['good', 'C']])
  // No provider here has this mode, so none is asked. That is an empty result, not an aborted one.
  expect(await ask(providers, { mode: 'mention' })).toMatchObject({ empty: true, aborted: false })
})

test('an aborted pick has no groups', async () => {
  const question = new AbortController()
  const slow = provider('slow', 10, [], {
    query: async () => {
      // Aborts while the query is running and still answers, which shows that `pick` looks at the
      // signal again after the answers are in.
      question.abort()
      return [{ id: 'slow:1', providerId: 'slow', title: 'Late', score: 1, intent: null }]
    },
  })
  expect(await ask([slow], { signal: question.signal })).toMatchObject({ groups: [], aborted: true })
})

test('an id can be registered again once its provider is unregistered', () => {
  const registry = createCommandRegistry<CommandProvider>()
  let changes = 0
  registry.subscribe(() => changes++)
  const leave = registry.register(provider('people', 1, []))
  expect(() => registry.register(provider('people', 2, []))).toThrow('duplicate provider id: "people".')
  leave()
  registry.register(provider('people', 2, []))
  // A second call does nothing: it looks for its own provider object, not for the id, so the new
  // provider of the same id stays.
  leave()
  expect(registry.ids()).toEqual(['people'])
  // Register, leave and register again. The refused duplicate and the repeated `leave` notify
  // nobody.
  expect(changes).toBe(3)
})
