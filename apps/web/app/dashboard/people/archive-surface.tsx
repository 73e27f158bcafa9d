import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { useArchivedContacts } from './duplicates/archived-contacts.ts'
import { ChannelMarks } from './duplicates/marks.tsx'
import { REVIEW_ROW, ReviewList } from './duplicates/review-list.tsx'
import { onDecision } from './duplicates/on-decision.ts'
import { useDuplicates } from './duplicates/use-duplicates.ts'

const RestoreGlyph = SEMANTIC_ICONS['action.undo']
const EMPTY = {
  icon: SEMANTIC_ICONS['action.archive'],
  title: 'Nothing archived',
  body: 'Archived people stay out of Home, Feed and search until you restore them.',
}

export function ArchiveSurface() {
  const { items, ...read } = useArchivedContacts()
  const { store, hidden, busy } = useDuplicates()
  const visible = items.filter(({ id }) => !hidden.has(id))
  return (
    <ReviewList
      label="Archived people"
      items={visible}
      read={read}
      empty={EMPTY}
      count={`${visible.length} archived`}
      header={<p className="type-secondary px-6 py-3 text-ink-3">{EMPTY.body}</p>}
      renderRow={({ id, name, photoUrl, channels }) => (
        <div className={REVIEW_ROW}>
          <PersonAvatar pixels={32} name={name} seed={id} src={photoUrl} />
          <p className="type-row-dense min-w-0 flex-1 truncate text-ink-1">{name}</p>
          <ChannelMarks channels={channels} />
          <IconButton tooltip="Restore" disabled={busy} onClick={onDecision(() => store.restoreArchived(id))}>
            <RestoreGlyph />
          </IconButton>
        </div>
      )}
    />
  )
}
