/*
 * Draws a group of feed events as one row: the headline's content, with a toggle below it that
 * unfolds the member list passed in as `details`. Hovering, opening and pinning act on the
 * headline, while dismissing goes through `onDismiss` for the whole group. Pin and dismiss share
 * one `run`, and thus one busy flag.
 */
import type { FeedItem } from '@zenqo/local-db/feed/feed-item.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { RowActionSlot } from '@zenqo/ui/rows/row-action-slot.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { type ReactNode, useState } from 'react'
import { InlineToggle } from '../text/inline-toggle.tsx'
import { useFeedActions } from './feed-actions.ts'
import { FeedItemBody } from './feed-item-body.tsx'
import { HoverFeedSource, useFeedSourceSelected, useOpenFeedSource } from './feed-source.tsx'
import { DismissMenu, PinButton } from './row-actions.tsx'

const ChevronGlyph = SEMANTIC_ICONS['navigation.expand']

interface FeedItemGroupProps {
  headline: FeedItem
  /** Includes the headline. */
  count: number
  /** A link leads to this entry. */
  matchesHighlight: boolean
  /** The group may have more rows than the mirror holds yet. */
  pending: boolean
  /** The member list. */
  details: ReactNode
  /** Dismisses every row of the group; rejects at the first refusal. */
  onDismiss: () => Promise<void>
}

/** One contact's changes from one enrichment run, under the most important of them. */
export function FeedItemGroupRenderer(props: FeedItemGroupProps) {
  const { headline, count, matchesHighlight, pending, details, onDismiss } = props
  const open = useOpenFeedSource()
  const selected = useFeedSourceSelected(headline)
  // The hook's own `dismiss` is left aside, since it would dismiss only the headline.
  const { busy, run, togglePin } = useFeedActions(headline)
  const [hasFailed, setHasFailed] = useState(false)
  const [expanded, setExpanded] = useState(matchesHighlight)
  const [wasHighlighted, setWasHighlighted] = useState(matchesHighlight)
  // Comparing with the previous render expands the group when a link arrives, yet lets the user
  // collapse it while the highlight lasts.
  if (matchesHighlight !== wasHighlighted) {
    setWasHighlighted(matchesHighlight)
    if (matchesHighlight) setExpanded(true)
  }

  // A new try clears the earlier notice. The rejection is caught here and becomes the message
  // below the toggle, so it doesn't reach `run`.
  const dismiss = () =>
    void run(() => {
      setHasFailed(false)
      return onDismiss().catch(() => setHasFailed(true))
    })
  // Dismissing waits while the group is pending; pinning needs just the headline.
  const actions = (
    <RowActionSlot>
      <PinButton isPinned={false} disabled={busy} onClick={togglePin} />
      <DismissMenu disabled={busy || pending} onSelect={dismiss} />
    </RowActionSlot>
  )
  // The headline is part of `count`, so a group of 4 reads '+3 more updates'.
  const members = (
    <>
      <InlineToggle expanded={expanded} onToggle={() => setExpanded(!expanded)}>
        <ChevronGlyph aria-hidden="true" size={14} className={cn('transition-transform', expanded && 'rotate-180')} />
        {`+${count - 1} ${pending ? 'loaded' : 'more'} updates`}
      </InlineToggle>
      {expanded && (
        <div data-row-action="" className="cursor-default">
          {details}
        </div>
      )}
      {hasFailed && (
        <p role="alert" className="type-caption mt-1 text-danger">
          Feed updates could not be saved
        </p>
      )}
    </>
  )
  return (
    <HoverFeedSource item={headline}>
      <FeedItemBody
        item={headline}
        selected={selected}
        activationLabel={`Open ${headline.contactName ?? 'feed group'}`}
        onActivate={() => open(headline)}
        trailing={actions}
        secondary={members}
      />
    </HoverFeedSource>
  )
}
