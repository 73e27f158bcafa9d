/*
 * Renders a single feed event as a row that opens its source on activation and carries pin, snooze
 * and dismiss controls. Pin and dismiss save through `useFeedActions`, whose busy flag disables
 * all three controls while a save runs; snooze just opens a palette filled from the item.
 */
import type { FeedItem } from '@zenqo/local-db/feed/feed-item.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { RowActionSlot } from '@zenqo/ui/rows/row-action-slot.tsx'
import { RowActionButton } from '../pieces/row-action-button.tsx'
import { openSnoozePalette } from '../shell-signals/signals.ts'
import { useFeedActions } from './rows/feed-actions.ts'
import { FeedItemBody } from './rows/feed-item-body.tsx'
import { HoverFeedSource, useFeedSourceSelected, useOpenFeedSource } from './rows/feed-source.tsx'
import { DismissMenu, PinButton } from './rows/row-actions.tsx'
import { describeFeedItemForSnooze, type SignalItem } from './text/describe.ts'

/**
 * The title falls from contact to company to 'Update', and only a null or undefined name is passed
 * over.
 */
const snooze = (item: SignalItem) =>
  openSnoozePalette({
    entityType: 'feed_event',
    entityId: item.id,
    sourceTitle: item.contactName ?? item.companyName ?? 'Update',
    sourcePreview: describeFeedItemForSnooze(item),
  })

/** One feed event with its actions. */
export function FeedItemRenderer({ item }: { item: FeedItem }) {
  const open = useOpenFeedSource()
  const selected = useFeedSourceSelected(item)
  const { busy, togglePin, dismiss } = useFeedActions(item)
  // A system message gets the dismiss control alone. The type check also narrows the item to the
  // signal that `snooze` requires.
  const actions = (
    <RowActionSlot>
      {item.type !== 'system_message' && (
        <>
          <PinButton isPinned={item.isPinned} disabled={busy} onClick={togglePin} />
          <RowActionButton
            label="Snooze"
            tone="warning"
            Icon={SEMANTIC_ICONS['status.time']}
            disabled={busy}
            onClick={() => snooze(item)}
          />
        </>
      )}
      <DismissMenu disabled={busy} onSelect={dismiss} />
    </RowActionSlot>
  )
  return (
    <HoverFeedSource item={item}>
      <FeedItemBody item={item} selected={selected} onActivate={() => open(item)} trailing={actions} />
    </HoverFeedSource>
  )
}
