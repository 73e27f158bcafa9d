/*
 * Ties a feed row to the contact or company it is about, on hover, on opening and in its selected
 * state. Opening publishes the item as the current selection and then switches the rail's view;
 * the selected state is read back from both, so a row loses its mark once either moves on. A
 * contact takes precedence over a company in all three.
 */
import type { FeedItem } from '@zenqo/local-db/feed/feed-item.ts'
import { useSyncExternalStore } from 'react'
import { useContextPanelDispatch, useContextPanelState } from '../../rail/context-panel.tsx'
import { HoverCompany, HoverContact, type HoverContactProps } from '../../rail/hover.tsx'
import type { KnownHeader } from '../../rail/views.ts'
import { getCurrentSelection, publishSelection, subscribeSelection } from '../../shell-signals/current-selection.ts'

// An item's source is its person, or else its company.

const SOURCE = 'feed-event'

/**
 * Gives undefined unless the item has both a contact id and a name; an empty name counts as
 * missing.
 */
function knownHeaderOf({ contactId: id, contactName: fullName, ...item }: FeedItem): KnownHeader | undefined {
  if (!id || !fullName) return undefined
  return {
    id,
    fullName,
    photoUrl: item.contactPhotoUrl,
    primaryEmail: item.contactEmail,
    currentTitle: item.contactTitle,
    currentCompanyName: item.contactCompany,
  }
}

const personOf = (item: FeedItem) => ({
  source: SOURCE,
  email: item.contactEmail ?? '',
  name: item.contactName ?? undefined,
  knownHeader: knownHeaderOf(item),
})

/** Opens an item's source in the rail, and makes the item what a question to Qiro is about. */
export function useOpenFeedSource() {
  const { openView } = useContextPanelDispatch()
  // An item with neither contact nor company changes the selection and leaves the rail as it is.
  return (item: FeedItem) => {
    const { id, contactId, companyId } = item
    if (contactId) {
      publishSelection({ kind: 'feed_event', id, meta: { destination: { kind: 'contact', id: contactId } } })
      openView({ type: 'profile', contactId, ...personOf(item) })
    } else if (companyId) {
      publishSelection({ kind: 'feed_event', id, meta: { destination: { kind: 'company', id: companyId } } })
      openView({ type: 'company', companyId, companyName: item.companyName ?? undefined, source: SOURCE })
    } else publishSelection({ kind: 'feed_event', id })
  }
}

/** Whether this item was opened, and the rail still shows its source. */
export function useFeedSourceSelected(item: FeedItem): boolean {
  const selection = useSyncExternalStore(subscribeSelection, getCurrentSelection)
  const { anchor } = useContextPanelState().state
  // Several items can share one contact, so the rail's view alone can't tell which was opened; the
  // selection's id does.
  if (selection?.kind !== 'feed_event' || selection.id !== item.id || anchor?.origin !== 'selection') return false
  const { view } = anchor
  if (item.contactId) return view.type === 'profile' && view.contactId === item.contactId
  return view.type === 'company' && view.companyId === item.companyId
}

/**
 * An item without a contact takes the company branch even when its `companyId` is null.
 */
export function HoverFeedSource({ item, children }: { item: FeedItem } & Pick<HoverContactProps, 'children'>) {
  return item.contactId ? (
    <HoverContact contactId={item.contactId} {...personOf(item)}>
      {children}
    </HoverContact>
  ) : (
    <HoverCompany companyId={item.companyId} companyName={item.companyName ?? undefined}>
      {children}
    </HoverCompany>
  )
}
