import { Tooltip as Primitive } from '@base-ui/react/tooltip'
import type { ReactElement, ReactNode } from 'react'
import { cn } from '../styles/class-names.ts'
import { layerStyle, useFloatingLayer } from './floating-layer.ts'
import { useRetainedLayer } from './retained-layer.ts'

/** Gives the tooltips below one delay. While one is open, the next ones come at once. */
export const TooltipProvider = Primitive.Provider

export interface TooltipProps extends Pick<Primitive.Positioner.Props, 'side' | 'align' | 'sideOffset'> {
  /** For the eye alone: the control has a name of its own. */
  content: ReactNode
  /** Whether none shows. Default: false. */
  disabled?: boolean
  className?: string | undefined
  /** The control. */
  children: ReactElement
}

/** Names a control while it is pointed at or has the focus of the keyboard. */
export function Tooltip({ content, disabled = false, sideOffset = 4, className, children, ...place }: TooltipProps) {
  const layer = useFloatingLayer('toast')
  const portal = useRetainedLayer()
  return (
    <Primitive.Root disabled={disabled}>
      <Primitive.Trigger render={children} />
      <Primitive.Portal ref={portal} style={layerStyle(layer)}>
        <Primitive.Positioner {...place} sideOffset={sideOffset} className="z-(--zenqo-floating-layer)">
          <Primitive.Popup
            className={cn(
              'zenqo-motion-fade type-caption origin-(--transform-origin) rounded-md border border-hairline bg-surface-3 px-2 py-1 text-ink-1 shadow-popover data-closed:animate-menu-exit data-instant:animate-none data-open:animate-menu-enter',
              className,
            )}
          >
            {content}
          </Primitive.Popup>
        </Primitive.Positioner>
      </Primitive.Portal>
    </Primitive.Root>
  )
}
