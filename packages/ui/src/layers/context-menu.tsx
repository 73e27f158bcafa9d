import { ContextMenu as Primitive } from '@base-ui/react/context-menu'
import type { ReactElement } from 'react'
import { DropdownMenuContent, type DropdownMenuContentProps } from './dropdown-menu.tsx'

/** A menu that opens at the pointer on a right click. It holds the dropdown menu's items. */
export const ContextMenu = Primitive.Root

/** Makes its single child the area that opens the menu. */
export const ContextMenuTrigger = ({ children }: { children: ReactElement }) => <Primitive.Trigger render={children} />

export const ContextMenuContent = (props: DropdownMenuContentProps) => (
  <DropdownMenuContent align="start" sideOffset={0} {...props} />
)
