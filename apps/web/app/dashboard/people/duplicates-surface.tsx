import type { HandleChannel } from '@zenqo/contracts/identity-handles.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { InteractiveRow } from '@zenqo/ui/rows/interactive-row.tsx'
import { useEffect, useMemo } from 'react'
import { useContextPanelDispatch } from '../rail/context-panel.tsx'
import { REST_MS } from '../rail/rest-time.ts'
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
  const hoverKey = `duplicate:${item.id}`
  const view = { type: 'duplicate', itemId: item.id } as const
  /** An item is decided in the rail, so the rows on the way there must not take the place of the one that was read. */
  function schedule() {
    const shown = rail.getVisibleView()
    if (shown?.type === 'duplicate' && shown.isChosen) return
    rail.scheduleHover(hoverKey, () => {
      rail.preview(view, hoverKey)
      rail.scheduleHover(hoverKey, () => rail.select(view, 'section-default'), REST_MS)
    })
  }
  const leave = () => rail.releasePreview(hoverKey)
  return (
    <InteractiveRow
      className={REVIEW_ROW}
      activationLabel={`Review ${names}`}
      selected={selected}
      onActivate={() => rail.openView({ ...view, isChosen: true }, 'section-default')}
      onPointerEnter={schedule}
      onFocus={schedule}
      onPointerLeave={leave}
      onBlur={leave}
    >
      <DuplicateStack people={people} label={names} />
      <p className="type-row-dense min-w-0 flex-1 truncate text-ink-1">{names}</p>
      <ChannelMarks channels={[...new Set([...known, item.channel])]} />
    </InteractiveRow>
  )
}
