import { Tabs as Primitive } from '@base-ui/react/tabs'
import type { ComponentProps } from 'react'
import { cn } from '../styles/class-names.ts'
import { focusRing } from '../styles/focus-ring.ts'

type Styled<P> = Omit<P, 'className'> & { className?: string | undefined }

export const Tabs = Primitive.Root
export const TabsContent = Primitive.Panel

export const TabsList = ({ className, ...attributes }: Styled<ComponentProps<typeof Primitive.List>>) => (
  <Primitive.List className={cn('inline-flex rounded-md bg-surface-2 p-0.5', className)} {...attributes} />
)

export const TabsTrigger = ({ className, ...attributes }: Styled<ComponentProps<typeof Primitive.Tab>>) => (
  <Primitive.Tab
    className={cn(
      'inline-flex items-center justify-center rounded-sm px-3 py-1 text-sm font-medium whitespace-nowrap text-ink-3 transition-colors data-active:bg-surface-0 data-active:text-ink-1 data-active:shadow-raised data-disabled:pointer-events-none data-disabled:opacity-(--state-disabled-opacity)',
      focusRing,
      className,
    )}
    {...attributes}
  />
)
