import { PlaceholderGroup } from '@zenqo/ui/loading/placeholder-group.tsx'
import { PlaceholderBar, PlaceholderTile } from '@zenqo/ui/loading/placeholder-shapes.tsx'
import { placeholderWidth } from '@zenqo/ui/loading/placeholder-widths.ts'
import { PORTRAIT_STACK, portraitStackSlot } from '@zenqo/ui/people/person-avatar-stack.tsx'
import { FEED_ROW } from './feed-row.tsx'

export interface FeedRowPlaceholdersProps {
  /** Names the status region, as in "Loading Feed". */
  label: string
  leading?: 'portrait' | 'stack'
  count?: number
}

export function FeedRowPlaceholders({ label, leading = 'portrait', count = 5 }: FeedRowPlaceholdersProps) {
  const rows = Array.from({ length: count }, (_, index) => (
    <div key={index} className="flex items-center px-6 py-2.5" style={{ gap: FEED_ROW.gap }}>
      {leading === 'stack' ? (
        <div style={{ width: portraitStackSlot(PORTRAIT_STACK.size) }}>
          <PlaceholderTile size={PORTRAIT_STACK.size} />
        </div>
      ) : (
        <PlaceholderTile size={FEED_ROW.portrait} />
      )}
      <div className="flex flex-col justify-center gap-2.5" style={{ height: FEED_ROW.portrait }}>
        <PlaceholderBar width={placeholderWidth('inboxSender', index)} />
        <PlaceholderBar width={placeholderWidth('inboxPreview', index)} tone="secondary" size="meta" />
      </div>
    </div>
  ))
  return (
    <div role="status" aria-label={label} className="py-2">
      <PlaceholderGroup loading placeholder={rows} />
    </div>
  )
}
