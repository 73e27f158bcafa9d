import type { CommandRegistry } from '@zenqo/command-kit/command-registry.ts'
import type { CommandSelection } from '@zenqo/command-kit/command.ts'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { usePathname } from '../navigation/router.ts'
import { SnoozeTargetChip } from '../pieces/snooze-target-chip.tsx'
import { getCurrentSelection, subscribeSelection } from '../shell/current-selection.ts'
import type { OpenPaletteRequest } from '../shell/signals.ts'
import type { SnoozeTarget } from '../shell/snooze-target.ts'
import type { CommandIntent, PaletteProvider } from './intents/command-intent.ts'
import { refreshSearch } from './search/search-session.ts'
import { type Question, usePickedCommands } from './use-picked-commands.ts'
import { CommandPalette } from './view/command-palette.tsx'
import type { SearchScope } from './view/search-scopes.ts'

export interface OpenPaletteProps {
  workspaceId: string
  registry: CommandRegistry<PaletteProvider>
  request: OpenPaletteRequest
  onChoose: (intent: CommandIntent) => void
}

/** The palette from one opening to its close: it begins without a query and without rows. */
export function OpenPalette({ workspaceId, registry, request, onChoose }: OpenPaletteProps) {
  const { mode, target, mentionCompanies = false } = request
  const [query, setQuery] = useState('')
  const [scope, setScope] = useState<SearchScope>('all')
  const route = usePathname()
  const { db } = useLocalDb()
  const current = useSyncExternalStore(subscribeSelection, getCurrentSelection)
  const selection = useMemo(() => selectedMail(target) ?? current, [target, current])
  const revision = useFreshSearch(workspaceId)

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
      groups={answer.groups}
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

/** Brings the search up to date. The number changes once it is. */
function useFreshSearch(workspaceId: string): number {
  const { db } = useLocalDb()
  const [revision, setRevision] = useState(0)
  useEffect(() => {
    if (!db) return
    let isOver = false
    refreshSearch(db, workspaceId).then(
      () => !isOver && setRevision(last => last + 1),
      () => {
        // The database closes. What is known goes on being found.
      },
    )
    return () => {
      isOver = true
    }
  }, [db, workspaceId])
  return revision
}
