import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import type { Glyph } from '@zenqo/ui/icons/glyph.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import type { ComponentProps, ReactNode } from 'react'

/** A row of equally wide `ActionButton`s. */
export const ActionStrip = ({ children }: { children: ReactNode }) => (
  <div className="grid auto-cols-fr grid-flow-col gap-1 border-y border-hairline py-1.5">{children}</div>
)

export interface ActionButtonProps extends ComponentProps<'button'> {
  icon: Glyph
  label: string
  /** Given only for a toggle. */
  active?: boolean
  variant?: 'primary'
}

export const ActionButton = ({ icon: Icon, label, active, variant, onClick, ...attributes }: ActionButtonProps) => (
  <button
    type="button"
    aria-pressed={active}
    {...attributes}
    onClick={onSingleClick(onClick)}
    className={cn(
      'type-eyebrow flex min-h-13 cursor-pointer flex-col items-center justify-center gap-1.5 rounded-md whitespace-nowrap transition-colors',
      'enabled:hover:bg-surface-1 enabled:hover:text-ink-1 disabled:cursor-not-allowed disabled:opacity-40 aria-pressed:bg-surface-2 aria-pressed:text-ink-1',
      variant === 'primary' ? 'text-ink-1' : 'text-ink-3',
      focusRing,
    )}
  >
    <Icon size={18} aria-hidden="true" className={cn(variant === 'primary' && 'text-brand')} />
    {label}
  </button>
)
