import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Tooltip } from '@zenqo/ui/layers/tooltip.tsx'
import { SIDEBAR_ID } from './sidebar.tsx'

const SidebarGlyph = SEMANTIC_ICONS['action.openSidebar']
const COPY = { expand: 'Expand sidebar', collapse: 'Collapse sidebar' }

/** Stands beside the window's own buttons. */
export function SidebarToggle({ collapsed, onToggle }: { collapsed: boolean; onToggle: () => void }) {
  const label = collapsed ? COPY.expand : COPY.collapse
  return (
    <Tooltip content={label} side="bottom">
      <IconButton
        size="sm"
        data-titlebar-toggle=""
        aria-label={label}
        aria-expanded={!collapsed}
        aria-controls={SIDEBAR_ID}
        className="fixed top-5 left-[78px] z-(--layer-rail)"
        onClick={onToggle}
      >
        <SidebarGlyph size={18} className="size-[18px]" />
      </IconButton>
    </Tooltip>
  )
}
