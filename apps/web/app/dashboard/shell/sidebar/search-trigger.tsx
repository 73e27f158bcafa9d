import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Tooltip } from '@zenqo/ui/layers/tooltip.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { KeyCap } from '../../pieces/key-cap.tsx'
import { openCommandPalette } from '../../shell-signals/signals.ts'
import { sidebarRow } from './sidebar-row.ts'

const SearchGlyph = SEMANTIC_ICONS['navigation.search']
const COPY = { label: 'Search', name: 'Open command palette', collapsedName: 'Search (⌘K)', tooltip: 'Search · ⌘K' }
const KEYS = [navigator.platform.toUpperCase().includes('MAC') ? '⌘' : 'Ctrl', 'K']

export const SidebarSearchTrigger = ({ collapsed }: { collapsed: boolean }) => (
  <Tooltip content={COPY.tooltip} side="right" disabled={!collapsed}>
    <button
      type="button"
      aria-label={collapsed ? COPY.collapsedName : COPY.name}
      className={cn(sidebarRow, 'text-ink-3')}
      onClick={() => openCommandPalette()}
    >
      <SearchGlyph size={18} className="-mx-px shrink-0" />
      <span className="flex-1 text-left">{COPY.label}</span>
      <span className="-mr-1 flex gap-0.5">
        {KEYS.map(key => (
          <KeyCap key={key}>{key}</KeyCap>
        ))}
      </span>
    </button>
  </Tooltip>
)
