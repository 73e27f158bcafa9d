import type { CommandRegistry } from '@zenqo/command-kit/command-registry.ts'
import type { CommandSelection } from '@zenqo/command-kit/command.ts'
import { useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { useMemo, useState, useSyncExternalStore } from 'react'
import { usePathname } from '../navigation/router.ts'
import { SnoozeTargetChip } from '../pieces/snooze-target-chip.tsx'
import { getCurrentSelection, subscribeSelection } from '../shell-signals/current-selection.ts'
import { noteMentionQuery } from '../shell-signals/mention-picker.ts'
import type { OpenPaletteRequest } from '../shell-signals/signals.ts'
import type { SnoozeTarget } from '../shell-signals/snooze-target.ts'
import type { CommandIntent, PaletteProvider } from './intents/command-intent.ts'
import { useFreshSearch } from '../search/use-fresh-search.ts'
import { useChoice } from './use-choice.ts'
import { type Question, usePickedCommands } from './use-picked-commands.ts'
import { CommandPalette } from './view/command-palette.tsx'
import type { SearchScope } from './view/search-scopes.ts'

export interface OpenPaletteProps {
  workspaceId: string
  registry: CommandRegistry<PaletteProvider>
  request: OpenPaletteRequest
  onChoose: (intent: CommandIntent) => void
  onClose: () => void
}

/** The palette from one opening to its close: it begins without a query and without rows. */
export function OpenPalette({ workspaceId, registry, request, onChoose, onClose }: OpenPaletteProps) {
  const { mode, mentionCompanies = false } = request
  const target = mode === 'snooze' ? request.target : undefined
  const [query, setQuery] = useState('')
  const [scope, setScope] = useState<SearchScope>('all')
  const route = usePathname()
  const { timezone } = useTimezone()
  const { lease, canRead } = useLease()
  const db = canRead && lease ? lease.db : null
  const current = useSyncExternalStore(subscribeSelection, getCurrentSelection)
  const selection = useMemo(() => selectedMail(target) ?? current, [target, current])

  const question = useMemo<Question>(
    () => ({ query, scope, context: { route, workspaceId, mode, db, selection, mentionCompanies, timezone } }),
    [query, scope, route, workspaceId, mode, db, selection, mentionCompanies, timezone],
  )
  const answer = usePickedCommands(registry, question, useFreshSearch(db, workspaceId))
  const isCurrent = answer.question === question
  const rows = answer.groups.flatMap(({ items }) => items)
  const { activeId, moveTo, choose } = useChoice({ question, rows, isCurrent, onChoose })

  function type(typed: string) {
    setQuery(typed)
    if (mode !== 'mention') return
    noteMentionQuery(typed)
    // The "@" before it is no mention.
    if (typed.startsWith(' ')) onClose()
  }

  return (
    <CommandPalette
      mode={mode}
      query={query}
      onQueryChange={type}
      groups={answer.groups}
      isCurrent={isCurrent}
      activeId={activeId}
      onActiveChange={moveTo}
      onSelect={choose}
      scope={scope}
      onScopeChange={setScope}
      header={target && <SnoozeTargetChip target={target} />}
    />
  )
}

/** Mail has times of its own to be snoozed until. */
const selectedMail = (target: SnoozeTarget | undefined): CommandSelection | null =>
  target?.entityType === 'email' ? { kind: 'message', id: target.entityId, meta: { mailSnooze: true } } : null
