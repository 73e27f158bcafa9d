import { InteractiveRow, type InteractiveRowProps } from '@zenqo/ui/rows/interactive-row.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ReactNode } from 'react'

/** In pixels. */
export const FEED_ROW = { portrait: 40, gap: 14 } as const

export interface FeedRowProps extends Omit<InteractiveRowProps, 'children'> {
  /** A portrait, a glyph tile or a stack of faces. */
  leading: ReactNode
  name: ReactNode
  /** Follows the name, before the label. */
  mark?: ReactNode
  label?: ReactNode
  line?: ReactNode
  trailing?: ReactNode
  /** Shown under the row, aligned with its text. */
  secondary?: ReactNode
  /** Lets a long line grow the row downward instead of being cut off. */
  wraps?: boolean
}

/** The row frame of the feed and of the other lists of people and things. */
export function FeedRow({
  leading,
  name,
  mark,
  label,
  line,
  trailing,
  secondary,
  wraps = false,
  className,
  ...row
}: FeedRowProps) {
  return (
    <InteractiveRow {...row} className={cn('mx-3 rounded-lg px-3 py-2.5', className)}>
      <div className={cn('flex', wraps ? 'items-start' : 'items-center')} style={{ gap: FEED_ROW.gap }}>
        {leading}
        <div className="flex min-w-0 flex-1 flex-col justify-center" style={{ minHeight: FEED_ROW.portrait }}>
          <div className="flex items-center gap-2">
            <span className="truncate text-[14px] leading-5 font-semibold text-ink-1">{name}</span>
            {mark}
            {label && <span className="type-caption shrink-0 whitespace-nowrap text-ink-4">{label}</span>}
          </div>
          {line && <div className={cn('type-secondary text-ink-3', wraps ? 'wrap-anywhere' : 'truncate')}>{line}</div>}
        </div>
        {trailing && (
          <div className="flex shrink-0 items-center" style={{ minHeight: FEED_ROW.portrait }}>
            {trailing}
          </div>
        )}
      </div>
      {secondary && <div style={{ paddingLeft: FEED_ROW.portrait + FEED_ROW.gap }}>{secondary}</div>}
    </InteractiveRow>
  )
}

export const FeedDayHeading = ({ children }: { children: ReactNode }) => (
  <h2 className="section-label px-6 pt-4 pb-1.5">{children}</h2>
)
