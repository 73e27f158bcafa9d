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

interface ComposerMenuProps extends MenuControl, DropdownMenuContentProps {
  name: NonNullable<ComposeMenu>
  label: string
  trigger: ReactElement
}

export const ComposerMenu = ({ name, label, trigger, menu, onMenu, ...content }: ComposerMenuProps) => (
  <DropdownMenu
    modal={false}
    open={menu === name}
    onOpenChange={isOpen => (isOpen || menu === name) && onMenu(isOpen ? name : null)}
  >
    <DropdownMenuTrigger asChild>{trigger}</DropdownMenuTrigger>
    <DropdownMenuContent aria-label={label} aria-labelledby={undefined} side="top" align="start" {...content} />
  </DropdownMenu>
)
