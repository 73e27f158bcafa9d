import { useQuery } from '@tanstack/react-query'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import { PlaceholderBar } from '@zenqo/ui/loading/placeholder-shapes.tsx'
import { CONVERSATIONS_KEY, fetchConversations } from '../conversation-queries.ts'

const LIMIT = 5
const HistoryGlyph = SEMANTIC_ICONS['status.history']
const AddGlyph = SEMANTIC_ICONS['action.add']
const COPY = {
  button: 'Recent conversations',
  heading: 'Recent',
  empty: 'No conversations yet.',
  failed: 'Conversations could not load',
  untitled: 'Untitled',
  create: 'New conversation',
}

interface RecentListProps {
  activeConversationId: string | null
  onSelect: (conversationId: string) => void
}

export const QuickHistoryDropdown = ({ onCreate, ...list }: RecentListProps & { onCreate: () => void }) => (
  <DropdownMenu modal={false}>
    <DropdownMenuTrigger asChild>
      <IconButton tooltip={COPY.button}>
        <HistoryGlyph />
      </IconButton>
    </DropdownMenuTrigger>
    <DropdownMenuContent align="end" className="w-64">
      <DropdownMenuLabel>{COPY.heading}</DropdownMenuLabel>
      <RecentList {...list} />
      <DropdownMenuSeparator />
      <DropdownMenuItem onSelect={onCreate}>
        <AddGlyph size={14} className="text-ink-3" />
        {COPY.create}
      </DropdownMenuItem>
    </DropdownMenuContent>
  </DropdownMenu>
)

/** Mounted with each opening of the menu, and reads the list again then. */
function RecentList({ activeConversationId, onSelect }: RecentListProps) {
  const { data, isError } = useQuery({
    queryKey: [CONVERSATIONS_KEY, 'quick-history'],
    queryFn: ({ signal }) => fetchConversations(LIMIT, signal),
    staleTime: 0,
  })
  if (isError || data?.conversations.length === 0) {
    return <p className="px-2 py-1.5 text-sm text-ink-3">{isError ? COPY.failed : COPY.empty}</p>
  }
  if (!data) return <PlaceholderBar width="60%" className="mx-2 my-3" />
  return data.conversations.map(({ id, title }) => (
    <DropdownMenuItem
      key={id}
      aria-current={id === activeConversationId}
      className="aria-[current=true]:bg-tab-pill"
      onSelect={() => onSelect(id)}
    >
      <span className="truncate">{title?.trim() || COPY.untitled}</span>
    </DropdownMenuItem>
  ))
}
