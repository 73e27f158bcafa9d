/*
 * Shows two menus that open from a button. One mixes plain, disabled, checkable and nested items,
 * and the other offers a choice of one.
 */
import { useState } from 'react'
import { Button } from '../../../src/buttons/button.tsx'
import { SEMANTIC_ICONS } from '../../../src/icons/semantic-icons.ts'
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '../../../src/layers/dropdown-menu.tsx'

/**
 * The icons are read into capitalised names because JSX can't use a key such as "action.edit" as a
 * tag.
 */
const EditGlyph = SEMANTIC_ICONS['action.edit']
const ArchiveGlyph = SEMANTIC_ICONS['action.archive']

/**
 * Inset entries have no mark of their own; the inset brings their text in line with the checkbox
 * items. The gallery test opens this menu by the exact button name "Person".
 */
export function AllItems() {
  // Only the first checkbox item is tied to this state: it starts checked, and a click hands the
  // new value to setPinned. The second gets neither a value nor a handler.
  const [pinned, setPinned] = useState(true)
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="secondary">Person</Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start">
        <DropdownMenuLabel>Ada Lovelace</DropdownMenuLabel>
        <DropdownMenuItem>
          <EditGlyph size={16} />
          Edit
        </DropdownMenuItem>
        <DropdownMenuItem disabled>
          <ArchiveGlyph size={16} />
          Archive
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuLabel inset>View</DropdownMenuLabel>
        <DropdownMenuCheckboxItem checked={pinned} onCheckedChange={setPinned}>
          Pinned
        </DropdownMenuCheckboxItem>
        <DropdownMenuCheckboxItem>Keeps its own state</DropdownMenuCheckboxItem>
        <DropdownMenuItem inset>Lines up</DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuSub>
          <DropdownMenuSubTrigger>Add to group</DropdownMenuSubTrigger>
          <DropdownMenuSubContent>
            <DropdownMenuItem>Investors</DropdownMenuItem>
            <DropdownMenuItem>Climbing</DropdownMenuItem>
          </DropdownMenuSubContent>
        </DropdownMenuSub>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * No state is needed here, as the group starts at "name" and follows later choices itself. It
 * tells its items apart by value, so the values must differ.
 */
export const OneOfSeveral = () => (
  <DropdownMenu>
    <DropdownMenuTrigger asChild>
      <Button variant="secondary">Sort</Button>
    </DropdownMenuTrigger>
    <DropdownMenuContent align="start">
      <DropdownMenuRadioGroup defaultValue="name">
        <DropdownMenuRadioItem value="name">By name</DropdownMenuRadioItem>
        <DropdownMenuRadioItem value="date">By date</DropdownMenuRadioItem>
      </DropdownMenuRadioGroup>
    </DropdownMenuContent>
  </DropdownMenu>
)
