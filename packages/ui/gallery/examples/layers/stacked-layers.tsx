import { Button } from '../../../src/buttons/button.tsx'
import { Dialog, DialogContent, DialogHeader, DialogTitle, DialogTrigger } from '../../../src/layers/dialog.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../../src/layers/dropdown-menu.tsx'
import { Popover, PopoverContent, PopoverTrigger } from '../../../src/layers/popover.tsx'

/** Each Escape closes one layer, and the focus goes back to the button that opened it. */
export const MenuInDialogInPopover = () => (
  <Popover>
    <PopoverTrigger asChild>
      <Button variant="secondary">Open popover</Button>
    </PopoverTrigger>
    <PopoverContent aria-label="Popover" align="start">
      <Dialog>
        <DialogTrigger asChild>
          <Button variant="secondary">Open dialog</Button>
        </DialogTrigger>
        <DialogContent>
          <DialogHeader>
            <DialogTitle>Dialog</DialogTitle>
          </DialogHeader>
          <DropdownMenu>
            <DropdownMenuTrigger asChild>
              <Button variant="secondary">Open menu</Button>
            </DropdownMenuTrigger>
            <DropdownMenuContent>
              <DropdownMenuItem>First item</DropdownMenuItem>
              <DropdownMenuItem>Second item</DropdownMenuItem>
            </DropdownMenuContent>
          </DropdownMenu>
        </DialogContent>
      </Dialog>
    </PopoverContent>
  </Popover>
)
