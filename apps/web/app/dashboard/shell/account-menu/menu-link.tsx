import { DropdownMenuItem, type DropdownMenuItemProps } from '@zenqo/ui/layers/dropdown-menu.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { Link } from '../../navigation/link.tsx'

export const menuRow = 'min-h-11 gap-3 px-3'

/** An entry of the menu that leads to a page. */
export const MenuLink = ({ href, className, ...attributes }: DropdownMenuItemProps & { href: string }) => (
  <DropdownMenuItem render={<Link href={href} />} className={cn(menuRow, className)} {...attributes} />
)
