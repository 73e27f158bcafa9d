import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { formatAbsolute } from '@zenqo/ui/time/moments.ts'
import { parseDbTimestamp } from '@zenqo/ui/time/parse-db-timestamp.ts'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { ConversationDate, ConversationTitle } from './conversation-row.tsx'
import { type HistoryEditsState, withHistoryEdits } from './history-edits.ts'
import type { HistorySearch } from './use-history-search.ts'

const COPY = {
  failed: 'Search could not run. Try again.',
  searching: 'Searching conversations',
  list: 'Conversation search results',
  texting: 'Texts',
  noMatch: (since: string | null) =>
    since ? `No match in your conversations since ${since}.` : 'No match in your conversations.',
}

interface HistorySearchResultsProps {
  search: HistorySearch
  hiddenIds: ReadonlySet<string>
  edits: HistoryEditsState
  activeConversationId: string | null
  onSelect: (conversationId: string) => void
}

export function HistorySearchResults(props: HistorySearchResultsProps) {
  const { search, hiddenIds, edits, activeConversationId, onSelect } = props
  const { timezone } = useTimezone()
  if (search.failed) return <EmptyState variant="idle" icon={SEMANTIC_ICONS['navigation.search']} title={COPY.failed} />
  if (!search.data) return <EmptyState variant="pending" status={COPY.searching} className="animate-late" />

  const visible = search.data.results.filter(result => !hiddenIds.has(result.conversationId.toLowerCase()))
  const results = withHistoryEdits(edits, visible, result => result.conversationId)
  if (results.length === 0) {
    const since = parseDbTimestamp(search.data.coverage.chatsSince)
    return <EmptyState variant="filter" title={COPY.noMatch(since && formatAbsolute(since, timezone, 'dateLong'))} />
  }
  return (
    <ul aria-label={COPY.list}>
      {results.map(({ conversationId, title, surface, at, snippet }) => (
        <li key={`${conversationId} ${at}`}>
          <button
            type="button"
            aria-current={conversationId === activeConversationId}
            onClick={() => onSelect(conversationId)}
            className={cn(
              'w-full rounded-lg p-3 text-left hover:bg-surface-1 aria-[current=true]:bg-surface-1',
              focusRing,
            )}
          >
            <span className="flex items-center gap-3">
              <ConversationTitle title={title} />
              {surface === 'texting' && (
                <span className="type-meta rounded-pill bg-surface-2 px-2 text-ink-3">{COPY.texting}</span>
              )}
              <ConversationDate at={at} />
            </span>
            <span className="type-secondary mt-0.5 line-clamp-2 text-ink-3">{snippet}</span>
          </button>
        </li>
      ))}
    </ul>
  )
}
