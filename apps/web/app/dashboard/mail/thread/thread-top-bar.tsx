import { BackPill } from '@zenqo/ui/buttons/back-pill.tsx'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import { useRef } from 'react'
import { TopBar } from '../../pieces/top-bar.tsx'
import type { ThreadActions } from './use-thread-actions.ts'

export const BACK = 'Back'
const MoreGlyph = SEMANTIC_ICONS['action.more']

const BUTTONS = [
  { action: 'archiveThread', label: 'Archive', shortcut: 'E', Glyph: SEMANTIC_ICONS['action.archive'] },
  { action: 'trashThread', label: 'Delete', shortcut: '#', Glyph: SEMANTIC_ICONS['action.delete'] },
  { action: 'markThreadUnread', label: 'Mark as unread', shortcut: 'U', Glyph: SEMANTIC_ICONS['action.markUnread'] },
] as const
const MENU_ITEMS = [
  { action: 'snooze', label: 'Snooze' },
  { action: 'unsubscribe', label: 'Unsubscribe' },
  { action: 'reportSpam', label: 'Report spam' },
] as const

export interface ThreadTopBarProps {
  backLabel: string
  onClose: () => void
  actions: ThreadActions
}

export function ThreadTopBar({ backLabel, onClose, actions }: ThreadTopBarProps) {
  const buttons = BUTTONS.filter(({ action }) => actions[action])
  const menuItems = MENU_ITEMS.filter(({ action }) => actions[action])
  const more = useRef<HTMLButtonElement>(null)
  function choose(action: (() => void) | undefined) {
    // The snooze palette gives the focus back to where it was, and by then the menu's item is gone.
    more.current?.focus()
    action?.()
  }
  return (
    <TopBar leading className="justify-between pr-4">
      <BackPill
        className="min-w-0 shrink"
        aria-label={backLabel === BACK ? BACK : `Back to ${backLabel}`}
        onClick={() => onClose()}
      >
        <span className="truncate leading-5">{backLabel}</span>
      </BackPill>
      <div className="flex shrink-0 items-center gap-1">
        {buttons.map(({ action, label, shortcut, Glyph }) => (
          <IconButton
            key={action}
            aria-label={label}
            aria-keyshortcuts={shortcut}
            tooltip={`${label} (${shortcut})`}
            onClick={onSingleClick(actions[action])}
          >
            <Glyph />
          </IconButton>
        ))}
        {menuItems.length > 0 && (
          <DropdownMenu>
            <DropdownMenuTrigger asChild>
              <IconButton ref={more} tooltip="More">
                <MoreGlyph />
              </IconButton>
            </DropdownMenuTrigger>
            <DropdownMenuContent align="end" className="min-w-40">
              {menuItems.map(({ action, label }) => (
                <DropdownMenuItem key={action} onSelect={() => choose(actions[action])}>
                  {label}
                </DropdownMenuItem>
              ))}
            </DropdownMenuContent>
          </DropdownMenu>
        )}
      </div>
    </TopBar>
  )
}
