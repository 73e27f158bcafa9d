/*
 * Renders the settings sections as a vertical tab list and reports the user's choice. It keeps no
 * selection of its own: clicks and keys pass an id to `onSelect`, and the highlight follows
 * `activeId` when the caller changes it. Just the selected tab is in the page's tab order; the
 * arrow keys, Home and End reach the others.
 */
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import type { KeyboardEvent, Ref } from 'react'
import { AttentionDot } from '../../pieces/attention-dot.tsx'

const LABEL = 'Settings'

interface SettingsNavItem {
  id: string
  label: string
  icon: keyof typeof SEMANTIC_ICONS
  needsAttention: boolean
}

export interface SettingsNavProps {
  items: readonly SettingsNavItem[]
  activeId: string
  panelId: string
  onSelect(id: string): void
  className?: string
  ref?: Ref<HTMLElement>
}

export function SettingsNav({ items, activeId, panelId, onSelect, className, ref }: SettingsNavProps) {
  function moveSelection(event: KeyboardEvent) {
    const selected = items.findIndex(item => item.id === activeId)
    const last = items.length - 1
    // The ends are clamped, so the selection doesn't wrap: with seven items and the last one
    // selected, ArrowDown gives min(7, 6) = 6. If `activeId` matches no item, `selected` is -1 and
    // both arrows lead to 0.
    const target = { ArrowDown: Math.min(selected + 1, last), ArrowUp: Math.max(selected - 1, 0), Home: 0, End: last }[
      event.key
    ]
    // Compared with undefined because 0 is a valid target. Other keys keep their normal effect.
    if (target === undefined) return
    event.preventDefault()
    onSelect(items[target]!.id)
    // Finds the tab by its position, so each item must render exactly one button, in the order of
    // `items`.
    event.currentTarget.querySelectorAll('button')[target]?.focus()
  }
  return (
    <nav ref={ref} aria-label={LABEL} className={className}>
      <h2 className="section-label mb-2 px-2.5">{LABEL}</h2>
      <div
        role="tablist"
        aria-label={LABEL}
        aria-orientation="vertical"
        className="flex flex-col gap-0.5"
        onKeyDown={moveSelection}
      >
        {items.map(({ id, label, icon, needsAttention }) => {
          const Icon = SEMANTIC_ICONS[icon]
          const isSelected = id === activeId
          return (
            <button
              key={id}
              type="button"
              role="tab"
              aria-selected={isSelected}
              aria-controls={panelId}
              tabIndex={isSelected ? 0 : -1}
              onClick={() => isSelected || onSelect(id)}
              className={cn(
                'type-row-dense flex h-(--control-height) shrink-0 items-center gap-2.5 rounded-md px-2.5 text-left transition-colors',
                isSelected ? 'bg-surface-2 text-ink-1' : 'text-ink-3 hover:bg-surface-1 hover:text-ink-1',
                focusRing,
              )}
            >
              <Icon size={16} aria-hidden="true" className="shrink-0" />
              <span className="flex-1 truncate">{label}</span>
              {needsAttention && <AttentionDot />}
            </button>
          )
        })}
      </div>
    </nav>
  )
}
