import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { Time } from '@zenqo/ui/time/time.tsx'
import type { ReactNode } from 'react'
import { SignalIcon } from './signal-registry.tsx'

export interface SignalTimelineItem {
  id: string
  /** A `SignalKind`; any other text gets the icon of a system message. */
  kind: string
  title?: ReactNode
  detail?: ReactNode
  timestamp?: string | null | undefined
  /** Replaces title and detail. */
  content?: ReactNode
  /** Makes the whole row a button. */
  onSelect?: (() => void) | undefined
}

export interface SignalTimelineProps {
  items: readonly SignalTimelineItem[]
  /** Default: "regular". */
  density?: 'regular' | 'compact'
  className?: string
}

/** Shows the items in the given order. */
export function SignalTimeline({ items, density = 'regular', className }: SignalTimelineProps) {
  const Row = density === 'compact' ? SignalTimelineCompactRow : SignalTimelineRow
  return (
    <ul className={cn('@container', className)}>
      {items.map(item => (
        <Row key={item.id} item={item} />
      ))}
    </ul>
  )
}

export const SignalTimelineRow = ({ item }: { item: SignalTimelineItem }) => (
  <li className="border-b border-hairline">
    <RowBody
      onSelect={item.onSelect}
      className="grid-cols-[30px_minmax(0,1fr)] gap-x-3 py-3 @min-[420px]:grid-cols-[30px_minmax(0,1fr)_auto]"
    >
      <span className="grid size-[30px] place-items-center rounded-md bg-surface-2 text-ink-3">
        <SignalIcon kind={item.kind} />
      </span>
      <div className="self-center">{item.content ?? <Lines item={item} titleClass="type-row-dense" />}</div>
      <Time
        iso={item.timestamp}
        mode="timeline"
        className="type-meta col-start-2 text-ink-4 @min-[420px]:col-start-3 @min-[420px]:pt-1.5 @min-[420px]:text-right"
      />
    </RowBody>
  </li>
)

export const SignalTimelineCompactRow = ({ item }: { item: SignalTimelineItem }) => (
  <li>
    <RowBody onSelect={item.onSelect} className="grid-cols-[16px_minmax(0,1fr)] gap-x-2.5 py-1.5">
      <SignalIcon kind={item.kind} className="mt-0.5 text-ink-3" />
      <div>
        {item.content ?? (
          <>
            <Lines item={item} titleClass="type-secondary" />
            <Time iso={item.timestamp} mode="relativeLong" className="type-meta block text-ink-4" />
          </>
        )}
      </div>
    </RowBody>
  </li>
)

const Lines = ({ item: { title, detail }, titleClass }: { item: SignalTimelineItem; titleClass: string }) => (
  <>
    {title && <div className={cn(titleClass, 'wrap-break-word text-ink-1')}>{title}</div>}
    {detail && <div className="type-secondary wrap-break-word text-ink-3">{detail}</div>}
  </>
)

function RowBody({
  onSelect,
  className,
  children,
}: Pick<SignalTimelineItem, 'onSelect'> & { className: string; children: ReactNode }) {
  if (!onSelect) return <div className={cn('grid', className)}>{children}</div>
  return (
    <button
      type="button"
      className={cn(
        '-mx-2 grid w-[calc(100%+16px)] cursor-pointer rounded-md px-2 text-left transition-colors hover:bg-surface-1 reduced-motion:transition-none',
        focusRing,
        className,
      )}
      onClick={() => onSelect()}
    >
      {children}
    </button>
  )
}
