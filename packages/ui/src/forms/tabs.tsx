/*
 * Dresses the Base UI tabs in the same look as the segmented control's segments. Root and panel
 * pass through unchanged, and the primitives keep the state.
 */
import { Tabs as Primitive } from '@base-ui/react/tabs'
import { cn } from '../styles/class-names.ts'
import { focusRing } from '../styles/focus-ring.ts'
import type { StyledProps } from '../styles/styled-props.ts'

export const Tabs = Primitive.Root
export const TabsContent = Primitive.Panel

export const TabsList = ({ className, ...attributes }: StyledProps<typeof Primitive.List>) => (
  <Primitive.List className={cn('inline-flex rounded-md bg-surface-2 p-0.5', className)} {...attributes} />
)

/**
 * The primitive marks the tab with `data-active` and `data-disabled`, and the classes select on
 * these, so no state is passed here.
 */
export const TabsTrigger = ({ className, ...attributes }: StyledProps<typeof Primitive.Tab>) => (
  <Primitive.Tab
    className={cn(
      'inline-flex items-center justify-center rounded-sm px-3 py-1 text-sm font-medium whitespace-nowrap text-ink-3 transition-colors data-active:bg-surface-0 data-active:text-ink-1 data-active:shadow-raised data-disabled:pointer-events-none data-disabled:opacity-(--state-disabled-opacity)',
      focusRing,
      className,
    )}
    {...attributes}
  />
)
