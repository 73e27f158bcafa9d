import {
  DropdownMenu,
  DropdownMenuContent,
  type DropdownMenuContentProps,
  DropdownMenuTrigger,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import type { ReactElement } from 'react'

export type ComposeMenu = 'attach' | 'later' | 'from' | null

/** A composer has at most one menu open, and its owner keeps which. */
export interface MenuControl {
  menu: ComposeMenu
  onMenu(menu: ComposeMenu): void
}

/** Reasons for which a menu closes once the user has decided. */
const CHOICES = new Set(['escape-key', 'item-press'])

interface ComposerMenuProps extends MenuControl, DropdownMenuContentProps {
  name: NonNullable<ComposeMenu>
  label: string
  trigger: ReactElement
  /** Called when the user goes on elsewhere without a choice. Returns whether the menu can close. */
  onLeave?: (details: { reason: string; event: Event }) => boolean
}

export const ComposerMenu = ({ name, label, trigger, menu, onMenu, onLeave, ...content }: ComposerMenuProps) => (
  <DropdownMenu
    modal={false}
    open={menu === name}
    // A time may be typed in there, and the item under the pointer would take the focus from it.
    highlightItemOnHover={name !== 'later'}
    onOpenChange={(isOpen, details) => {
      if (isOpen) onMenu(name)
      else if (!CHOICES.has(details.reason) && onLeave?.(details) === false) details.cancel()
      else if (menu === name) onMenu(null)
    }}
  >
    <DropdownMenuTrigger asChild>{trigger}</DropdownMenuTrigger>
    <DropdownMenuContent aria-label={label} aria-labelledby={undefined} side="top" align="start" {...content} />
  </DropdownMenu>
)
