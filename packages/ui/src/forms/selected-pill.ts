import { cn } from '../styles/class-names.ts'
import { focusRing } from '../styles/focus-ring.ts'

export type PillSize = 'default' | 'compact'

const SIZES: Record<PillSize, { pill: string; gap: string }> = {
  default: { pill: 'h-9 rounded-[18px] px-3.5 [font:var(--tab-font)]', gap: 'gap-1.5' },
  compact: { pill: 'h-8 rounded-xl px-3 text-sm leading-none font-medium', gap: 'gap-1' },
}

/** One of several pills to choose from. An unfilled one leaves it to a capsule behind it to show the choice. */
export const selectedPillClass = (selected: boolean, size: PillSize = 'default', filled = true): string =>
  cn(
    'inline-flex shrink-0 items-center justify-center whitespace-nowrap transition-colors duration-200 select-none disabled:pointer-events-none disabled:opacity-(--state-disabled-opacity)',
    SIZES[size].pill,
    selected ? 'text-ink-1' : 'text-ink-3 hover:text-ink-1',
    selected && filled ? 'bg-tab-pill' : 'bg-transparent',
    focusRing,
  )

export const selectedPillRowClass = (size: PillSize = 'default'): string => cn('flex items-center', SIZES[size].gap)
