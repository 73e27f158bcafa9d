import { Button } from '@zenqo/ui/buttons/button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import type { Glyph } from '@zenqo/ui/icons/glyph.ts'
import { VirtualList } from '@zenqo/ui/lists/virtual-list.tsx'
import type { ReactNode } from 'react'
import { usePrimaryViewReady } from '../../navigation/primary-view.tsx'
import { onDecision } from './on-decision.ts'
import { useDuplicates } from './use-duplicates.ts'

const ROW_HEIGHT = 56
export const REVIEW_ROW = 'mx-3 flex h-14 items-center gap-3.5 rounded-lg px-3'

export interface ReviewListProps<Item> {
  label: string
  items: readonly Item[]
  read: { isLoading: boolean; error: Error | null; retry: () => void }
  empty: { icon: Glyph; title: string; body: string }
  /** The footer's text, such as "3 archived". */
  count: string
  header?: ReactNode
  renderRow: (item: Item) => ReactNode
}

/** The frame of the duplicates and the archive. Its footer stays under the empty state, for undoing the last decision. */
export function ReviewList<Item extends { id: string }>(props: ReviewListProps<Item>) {
  const { label, items, read, count, header, renderRow } = props
  const { status } = useDuplicates()
  const hasItems = items.length > 0
  const isReady = hasItems || !read.isLoading || read.error !== null
  const outcomeWithoutItems = read.error ? 'error' : 'empty'
  usePrimaryViewReady(isReady, hasItems ? 'content' : outcomeWithoutItems)
  return (
    <div className="flex h-full flex-col">
      <div className="min-h-0 flex-1">
        {hasItems && (
          <VirtualList
            ariaLabel={label}
            className="h-full py-2"
            count={items.length}
            estimatedHeight={ROW_HEIGHT}
            header={header}
            itemKey={index => items[index]!.id}
            renderItem={index => renderRow(items[index]!)}
          />
        )}
        {!hasItems && isReady && <NoRows {...props} />}
        {!isReady && (
          <p role="status" className="type-caption animate-late px-6 py-3 text-ink-3">
            Loading…
          </p>
        )}
      </div>
      <footer className="type-caption flex h-11 shrink-0 items-center gap-3 border-t border-hairline px-6 text-ink-3">
        <p className="flex-1 tabular-nums">{(hasItems || (isReady && !read.error)) && count}</p>
        <p role="status" className="truncate text-ink-1">
          {status?.text}
        </p>
        {status && (
          <Button variant="secondary" size="sm" onClick={onDecision(status.undo)}>
            Undo
          </Button>
        )}
      </footer>
    </div>
  )
}

function NoRows({ read, empty }: Pick<ReviewListProps<unknown>, 'read' | 'empty'>) {
  if (!read.error) return <EmptyState variant="idle" {...empty} />
  return (
    <EmptyState
      variant="action"
      icon={empty.icon}
      title="This view could not load"
      body="Try opening this view again."
      action={
        <Button variant="secondary" onClick={read.retry}>
          Try again
        </Button>
      }
    />
  )
}
