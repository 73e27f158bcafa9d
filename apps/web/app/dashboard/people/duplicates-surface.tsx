import type { HandleChannel } from '@zenqo/contracts/identity-handles.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { InteractiveRow } from '@zenqo/ui/rows/interactive-row.tsx'
import { useEffect, useMemo } from 'react'
import { useContextPanelDispatch } from '../rail/context-panel.tsx'
import { HoverContact } from '../rail/hover.tsx'
import { type DuplicateItem, useDuplicateItems } from './duplicates/duplicate-items.ts'
import { reviewKey } from './duplicates/duplicates-store.ts'
import { ChannelMarks, DuplicateStack } from './duplicates/marks.tsx'
import { REVIEW_ROW, ReviewList } from './duplicates/review-list.tsx'
import { useDuplicateSelection } from './duplicates/use-duplicate-selection.ts'
import { useDuplicates } from './duplicates/use-duplicates.ts'

const EMPTY = {
  icon: SEMANTIC_ICONS['action.link'],
  title: 'Nothing needs a decision',
  body: 'zenqo asks here only when it cannot tell who someone is.',
}

/** The handles that may belong to a saved contact. They are decided in the rail. */
export function DuplicatesSurface() {
  const { items, ...read } = useDuplicateItems()
  const { store, hidden } = useDuplicates()
  const visible = useMemo(() => items.filter(item => !hidden.has(reviewKey(item))), [items, hidden])
  const shownId = useDuplicateSelection(visible)
  useEffect(() => store.forgetHidden(items.map(reviewKey)), [store, items])
  useEffect(() => store.clearStatus, [store])
  return (
    <ReviewList
      label="Duplicates"
      items={visible}
      read={read}
      empty={EMPTY}
      count={`${visible.length} to review`}
      renderRow={item => <DuplicateRow item={item} selected={item.id === shownId} />}
    />
  )
}

function DuplicateRow({ item, selected }: { item: DuplicateItem; selected: boolean }) {
  const rail = useContextPanelDispatch()
  const people = [...item.candidates, { name: item.name, photoUrl: null }]
  const names = people.map(({ name }) => name).join(', ')
  const known: HandleChannel[] = item.candidates.some(({ linkedinHandle }) => linkedinHandle) ? ['linkedin'] : []
  const view = { type: 'duplicate', itemId: item.id } as const
  return (
    <HoverContact source="duplicates" onPreview={() => rail.select(view, 'section-default')}>
      <InteractiveRow
        className={REVIEW_ROW}
        activationLabel={`Review ${names}`}
        selected={selected}
        onActivate={() => rail.openView(view, 'section-default')}
      >
        <DuplicateStack people={people} label={names} />
        <p className="type-row-dense min-w-0 flex-1 truncate text-ink-1">{names}</p>
        <ChannelMarks channels={[...new Set([...known, item.channel])]} />
      </InteractiveRow>
    </HoverContact>
  )
}
