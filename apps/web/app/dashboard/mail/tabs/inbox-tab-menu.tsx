import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@zenqo/ui/layers/dropdown-menu.tsx'

const LeftGlyph = SEMANTIC_ICONS['navigation.back']
const RemoveGlyph = SEMANTIC_ICONS['action.delete']
const COPY = { left: 'Move left', right: 'Move right', remove: 'Remove tab', note: 'Its mail stays where it is.' }

export interface InboxTab {
  id: string
  slug: string
  label: string
}

export interface TabCommands {
  onMove: (slug: string, direction: -1 | 1) => void
  onRemove: (slug: string) => void
}

interface InboxTabMenuProps extends TabCommands {
  tab: InboxTab
  index: number
  total: number
  open: boolean
  onOpenChange: (open: boolean) => void
}

/** The strip opens it on a right-click; it hangs from the tab's own button, and gives the focus back to it. */
export function InboxTabMenu({ tab, index, total, open, onOpenChange, onMove, onRemove }: InboxTabMenuProps) {
  const tabButton = () => document.getElementById(`tab-${tab.id}`)
  return (
    <DropdownMenu open={open} onOpenChange={onOpenChange}>
      <DropdownMenuTrigger hidden tabIndex={-1} />
      <DropdownMenuContent
        aria-label={`${tab.label} tab`}
        aria-labelledby={undefined}
        anchor={tabButton}
        returnTo={tabButton}
        align="start"
        className="min-w-48"
      >
        <DropdownMenuItem disabled={index === 0} onSelect={() => onMove(tab.slug, -1)}>
          <LeftGlyph size={16} className="text-ink-3" />
          {COPY.left}
        </DropdownMenuItem>
        <DropdownMenuItem disabled={index === total - 1} onSelect={() => onMove(tab.slug, 1)}>
          <LeftGlyph size={16} className="-scale-x-100 text-ink-3" />
          {COPY.right}
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem disabled={total <= 1} onSelect={() => onRemove(tab.slug)} className="text-danger">
          <RemoveGlyph size={16} />
          {COPY.remove}
        </DropdownMenuItem>
        <p className="type-caption px-2 pt-1 pb-1.5 text-ink-3">{COPY.note}</p>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
