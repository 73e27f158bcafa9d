import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ReactNode } from 'react'

export interface RowMenuItem {
  key: string
  label: string
  icon?: ReactNode
  danger?: boolean
  onSelect: () => void
}

export interface SettingsRowMenuProps {
  /** The trigger's accessible name. */
  label: string
  /** The caller owns this, so that it can highlight its row. */
  open: boolean
  onOpenChange: (open: boolean) => void
  trigger: ReactNode
  header: ReactNode
  items: readonly RowMenuItem[]
  wide?: boolean
}

export const SettingsRowMenu = ({ label, open, onOpenChange, trigger, header, items, wide }: SettingsRowMenuProps) => (
  <DropdownMenu open={open} onOpenChange={next => onOpenChange(next)}>
    <DropdownMenuTrigger asChild>
      <IconButton aria-label={label} className="size-9 [&_svg:not([class*='size-'])]:size-auto">
        {trigger}
      </IconButton>
    </DropdownMenuTrigger>
    <DropdownMenuContent align="end" className={wide ? 'w-66' : 'w-60'}>
      <div className="type-secondary px-2 py-1.5 text-balance wrap-break-word text-ink-3">{header}</div>
      <DropdownMenuSeparator />
      {items.map(({ key, label, icon, danger, onSelect }) => (
        <DropdownMenuItem key={key} onSelect={() => onSelect()} className={cn(danger && 'text-danger')}>
          {icon && <span className="flex size-4 shrink-0 items-center justify-center">{icon}</span>}
          <span className="truncate">{label}</span>
        </DropdownMenuItem>
      ))}
    </DropdownMenuContent>
  </DropdownMenu>
)
