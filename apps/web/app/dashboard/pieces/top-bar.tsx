import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ComponentProps } from 'react'

export interface TopBarProps extends ComponentProps<'header'> {
  /** Whether it begins with a control, such as the way back. Default: false. */
  leading?: boolean
}

/** The head of a page. The window is moved by it. */
export const TopBar = ({ leading = false, className, ...attributes }: TopBarProps) => (
  <header
    className={cn(
      'zenqo-desktop-top-chrome flex h-13 shrink-0 items-center border-b border-hairline pr-6',
      leading ? 'gap-5 pl-2.5' : 'gap-3 pl-6',
      className,
    )}
    {...attributes}
  />
)
