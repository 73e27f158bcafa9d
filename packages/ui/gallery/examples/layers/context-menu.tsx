/*
 * Opens a menu by right-click on a bordered area, built from the dropdown menu's item parts.
 */
import { ContextMenu, ContextMenuContent, ContextMenuTrigger } from '../../../src/layers/context-menu.tsx'
import {
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
} from '../../../src/layers/dropdown-menu.tsx'

/**
 * The radio group gets only a starting value and keeps the choice itself; "name" has to match one
 * item's value for that item to start out checked.
 */
export const WithRadioItems = () => (
  <ContextMenu>
    <ContextMenuTrigger>
      <div className="rounded-lg border border-hairline p-8 text-ink-3">Right-click here</div>
    </ContextMenuTrigger>
    <ContextMenuContent>
      <DropdownMenuItem inset>Rename</DropdownMenuItem>
      <DropdownMenuSeparator />
      <DropdownMenuRadioGroup defaultValue="name">
        <DropdownMenuRadioItem value="name">Sort by name</DropdownMenuRadioItem>
        <DropdownMenuRadioItem value="date">Sort by date</DropdownMenuRadioItem>
      </DropdownMenuRadioGroup>
    </ContextMenuContent>
  </ContextMenu>
)
