import { Popover as Primitive } from '@base-ui/react/popover'
import { createContext, use, useMemo, useState, type ComponentProps, type CSSProperties } from 'react'
import { buttonOrChild, elementOrChild, type AsChild } from '../as-child.tsx'
import { cn } from '../styles/class-names.ts'
import { useCover, useKeptWhileCovered } from './covered.ts'
import { FloatingLayerContext, layerStyle, useFloatingLayer } from './floating-layer.ts'
import { useRetainedLayer } from './retained-layer.ts'

interface Anchor {
  readonly element: Element | null
  readonly setElement: (element: Element | null) => void
}

const AnchorContext = createContext<Anchor | null>(null)

export function Popover(props: Primitive.Root.Props) {
  const [element, setElement] = useState<Element | null>(null)
  const anchor = useMemo(() => ({ element, setElement }), [element])
  return (
    <AnchorContext value={anchor}>
      <Primitive.Root {...props} onOpenChange={useKeptWhileCovered(props.onOpenChange)} />
    </AnchorContext>
  )
}

export const PopoverTrigger = (props: ComponentProps<'button'> & AsChild) => (
  <Primitive.Trigger {...buttonOrChild(props)} />
)

/** Where the popover stands, when that isn't its trigger. */
export function PopoverAnchor(props: ComponentProps<'div'> & AsChild) {
  return elementOrChild('div', { ...props, ref: use(AnchorContext)?.setElement })
}

interface PopoverContentProps
  extends
    Omit<ComponentProps<typeof Primitive.Popup>, 'className' | 'style'>,
    Pick<Primitive.Positioner.Props, 'side' | 'align' | 'sideOffset' | 'alignOffset' | 'anchor'> {
  className?: string | undefined
  style?: CSSProperties | undefined
}

export function PopoverContent({
  side,
  align = 'center',
  sideOffset = 4,
  alignOffset,
  anchor,
  className,
  style,
  ...attributes
}: PopoverContentProps) {
  const layer = useFloatingLayer('popover', style?.zIndex)
  const ownAnchor = use(AnchorContext)?.element
  return (
    <Primitive.Portal ref={useRetainedLayer()} className={useCover()} style={layerStyle(layer)}>
      <FloatingLayerContext value={layer}>
        <Primitive.Positioner
          {...{ side, align, sideOffset, alignOffset }}
          anchor={anchor ?? ownAnchor ?? undefined}
          className="z-(--zenqo-floating-layer)"
        >
          <Primitive.Popup
            {...attributes}
            className={cn(
              'zenqo-motion-fade max-h-(--available-height) w-72 max-w-[calc(100vw-2*var(--inset-page))] origin-(--transform-origin) overflow-y-auto rounded-(--popover-radius) border border-hairline bg-surface-3 p-(--popover-pad) text-ink-1 shadow-popover outline-hidden data-closed:animate-menu-exit data-open:animate-menu-enter',
              className,
            )}
            style={style}
          />
        </Primitive.Positioner>
      </FloatingLayerContext>
    </Primitive.Portal>
  )
}
