import { Dialog as Primitive } from '@base-ui/react/dialog'
import type { ComponentProps, CSSProperties } from 'react'
import { buttonOrChild, type AsChild } from '../as-child.tsx'
import { SEMANTIC_ICONS } from '../icons/semantic-icons.ts'
import { cn } from '../styles/class-names.ts'
import { focusRing } from '../styles/focus-ring.ts'
import type { StyledProps } from '../styles/styled-props.ts'
import { useCover, useKeptWhileCovered } from './covered.ts'
import { FloatingLayerContext, layerStyle, useFloatingLayer } from './floating-layer.ts'
import { useRetainedLayer } from './retained-layer.ts'
import { returnFocus } from './return-focus.ts'

const CLOSE_LABEL = 'Close'
const CloseGlyph = SEMANTIC_ICONS['action.close']

export const Dialog = (props: Primitive.Root.Props) => (
  <Primitive.Root {...props} onOpenChange={useKeptWhileCovered(props.onOpenChange)} />
)

export const DialogTrigger = (props: ComponentProps<'button'> & AsChild) => (
  <Primitive.Trigger {...buttonOrChild(props)} />
)

function leaveDialog() {
  returnFocus()
  return false
}

/** A button that closes the dialog around it. */
export const DialogClose = (props: ComponentProps<'button'> & AsChild) => <Primitive.Close {...buttonOrChild(props)} />

interface DialogContentProps extends Omit<ComponentProps<typeof Primitive.Popup>, 'className' | 'style'> {
  className?: string | undefined
  style?: CSSProperties | undefined
  /** Default: false. */
  hideCloseButton?: boolean | undefined
  /** The element in which it lies; the end of the page by default. */
  container?: ComponentProps<typeof Primitive.Portal>['container']
}

/** A sheet in the middle of the window, over a dimmed page. */
export function DialogContent({
  hideCloseButton = false,
  container,
  className,
  style,
  children,
  ...attributes
}: DialogContentProps) {
  const layer = useFloatingLayer('sheet', style?.zIndex)
  return (
    <Primitive.Portal ref={useRetainedLayer()} className={useCover()} container={container} style={layerStyle(layer)}>
      <FloatingLayerContext value={layer}>
        <Primitive.Backdrop
          forceRender
          className="zenqo-motion-fade fixed inset-0 z-(--zenqo-floating-layer) bg-overlay-scrim data-closed:animate-overlay-exit data-open:animate-overlay-enter"
        />
        <Primitive.Popup
          finalFocus={leaveDialog}
          {...attributes}
          className={cn(
            'zenqo-motion-fade fixed inset-0 z-(--zenqo-floating-layer) m-auto flex h-fit max-h-[calc(100dvh-2*var(--inset-page))] w-[calc(100vw-2*var(--inset-page))] max-w-lg flex-col gap-4 overflow-y-auto rounded-(--sheet-radius) border border-hairline bg-surface-1 p-(--sheet-inset) text-ink-1 shadow-popover outline-hidden data-closed:animate-modal-exit data-open:animate-modal-enter',
            className,
          )}
          style={style}
        >
          {children}
          {!hideCloseButton && (
            <Primitive.Close
              aria-label={CLOSE_LABEL}
              className={cn(
                'absolute top-2 right-2 inline-flex size-(--control-target) items-center justify-center rounded-pill text-ink-3 transition-colors hover:text-ink-1 disabled:pointer-events-none',
                focusRing,
              )}
            >
              <CloseGlyph size={16} />
            </Primitive.Close>
          )}
        </Primitive.Popup>
      </FloatingLayerContext>
    </Primitive.Portal>
  )
}

/** Keeps its text clear of the close button. */
export const DialogHeader = ({ className, ...attributes }: ComponentProps<'div'>) => (
  <div className={cn('flex flex-col gap-1.5 pr-10', className)} {...attributes} />
)

export const DialogFooter = ({ className, ...attributes }: ComponentProps<'div'>) => (
  <div className={cn('flex flex-wrap items-center justify-end gap-2', className)} {...attributes} />
)

export const DialogTitle = ({ className, ...attributes }: StyledProps<typeof Primitive.Title>) => (
  <Primitive.Title className={cn('type-title-3 text-ink-1', className)} {...attributes} />
)

export const DialogDescription = ({ className, ...attributes }: StyledProps<typeof Primitive.Description>) => (
  <Primitive.Description className={cn('type-secondary text-ink-3', className)} {...attributes} />
)
