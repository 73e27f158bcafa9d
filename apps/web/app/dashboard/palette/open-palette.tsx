import type { CommandRegistry } from '@zenqo/command-kit/command-registry.ts'
import type { CommandSelection } from '@zenqo/command-kit/command.ts'
import { useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { usePathname } from '../navigation/router.ts'
import { SnoozeTargetChip } from '../pieces/snooze-target-chip.tsx'
import { getCurrentSelection, subscribeSelection } from '../shell/current-selection.ts'
import type { OpenPaletteRequest } from '../shell/signals.ts'
import type { SnoozeTarget } from '../shell/snooze-target.ts'
import type { CommandIntent, PaletteProvider } from './intents/command-intent.ts'
import { type Refreshed, useRefreshedSearch } from './search/use-fresh-search.ts'
import { type Question, usePickedCommands } from './use-picked-commands.ts'
import { CommandPalette } from './view/command-palette.tsx'
import type { SearchScope } from './view/search-scopes.ts'

export interface OpenPaletteProps {
  workspaceId: string
  registry: CommandRegistry<PaletteProvider>
  request: OpenPaletteRequest
  filled: Refreshed
  onChoose: (intent: CommandIntent) => void
}

/** The palette from one opening to its close: it begins without a query and without rows. */
export function OpenPalette({ workspaceId, registry, request, filled, onChoose }: OpenPaletteProps) {
  const { mode, target, mentionCompanies = false } = request
  const [query, setQuery] = useState('')
  const [scope, setScope] = useState<SearchScope>('all')
  const route = usePathname()
  const { lease, canRead } = useLease()
  const db = canRead && lease ? lease.db : null
  const current = useSyncExternalStore(subscribeSelection, getCurrentSelection)
  const selection = useMemo(() => selectedMail(target) ?? current, [target, current])
  const refreshed = useRefreshedSearch(workspaceId)
  const revision = useMemo(() => ({ refreshed, filled }), [refreshed, filled])

  const question = useMemo<Question>(
    () => ({ query, scope, context: { route, workspaceId, mode, db, selection, mentionCompanies } }),
    [query, scope, route, workspaceId, mode, db, selection, mentionCompanies],
  )
  const answer = usePickedCommands(registry, question, revision)
  const isCurrent = answer.question === question

  // Enter before the answer chooses its first row, unless the user asks something else meanwhile.
  const [hurried, setHurried] = useState<Question | null>(null)
  const firstIntent = answer.groups[0]?.items[0]?.intent
  useEffect(() => {
    if (hurried === question && isCurrent && firstIntent) onChoose(firstIntent)
  }, [hurried, question, isCurrent, firstIntent, onChoose])

  return (
    <CommandPalette
      mode={mode}
      query={query}
      onQueryChange={setQuery}
      answer={answer}
      isCurrent={isCurrent}
      onSelect={onChoose}
      onEarlyEnter={() => setHurried(question)}
      scope={scope}
      onScopeChange={setScope}
      header={target && <SnoozeTargetChip target={target} />}
    />
  )
}

/** Mail has times of its own to be snoozed until. */
const selectedMail = (target: SnoozeTarget | undefined): CommandSelection | null =>
  target?.entityType === 'email' ? { kind: 'message', id: target.entityId, meta: { mailSnooze: true } } : null
