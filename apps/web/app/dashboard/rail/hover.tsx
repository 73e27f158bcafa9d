import { cloneElement, type DOMAttributes, type ReactElement } from 'react'
import { usePrepareContacts } from './contact-preparation.ts'
import { type HoverOptions, useDebouncedHoverPanel } from './use-debounced-hover-panel.ts'
import type { KnownHeader, KnownTask } from './views.ts'

type Trigger = ReactElement<
  Pick<DOMAttributes<Element>, 'onPointerEnter' | 'onPointerMove' | 'onPointerLeave' | 'onFocus' | 'onBlur'>
>

interface HoverProps extends HoverOptions {
  /** One element that passes pointer and focus handlers on to the DOM. */
  children: Trigger
}

export interface HoverContactProps extends HoverProps {
  source: string
  email?: string | null | undefined
  contactId?: string | null | undefined
  name?: string | undefined
  knownHeader?: KnownHeader | undefined
  /** Shows a preview of the caller's own instead of the person. */
  onPreview?: ((triggerKey: string) => void) | undefined
  onPreviewEnd?: (() => void) | undefined
}

/** Previews a person in the rail while the child is hovered or focused. */
export function HoverContact(props: HoverContactProps) {
  const { children, source, email, contactId, name, knownHeader, onPreview, onPreviewEnd, delay } = props
  const hover = useDebouncedHoverPanel({ delay })
  usePrepareContacts([contactId])
  if (!email && !contactId && !onPreview) return children
  function enter() {
    if (onPreview) hover.handlePreviewHover(onPreview)
    else hover.handleHover(email ?? '', contactId ?? undefined, name, source, knownHeader)
  }
  return withHover(children, hover, enter, onPreviewEnd)
}

export interface HoverCompanyProps extends HoverProps {
  companyId?: string | null | undefined
  companyName?: string | undefined
}

export function HoverCompany({ children, companyId, companyName, delay }: HoverCompanyProps) {
  const hover = useDebouncedHoverPanel({ delay })
  if (!companyId) return children
  return withHover(children, hover, () => hover.handleCompanyHover(companyId, companyName))
}

export interface HoverTaskProps extends HoverProps {
  taskId?: string | null | undefined
  known?: KnownTask | undefined
}

export function HoverTask({ children, taskId, known, delay }: HoverTaskProps) {
  const hover = useDebouncedHoverPanel({ delay })
  if (!taskId) return children
  return withHover(children, hover, () => hover.handleTaskHover(taskId, 'tasks-shell', known))
}

type Point = Pick<PointerEvent, 'clientX' | 'clientY'>
/** A hand on the mouse never rests entirely. */
const RESTING_PX = 4
const isNear = (point: Point, other: Point | null) =>
  other !== null && Math.hypot(point.clientX - other.clientX, point.clientY - other.clientY) <= RESTING_PX
let lastPress: Point | null = null
/** Where the pointer was when it last counted as moving. */
let lastMove: Point | null = null
globalThis.addEventListener?.('pointerdown', ({ clientX, clientY }) => (lastPress = { clientX, clientY }), {
  capture: true,
})

/** New rows, or a dialog that closes, can put another row under a pointer that rests where it has just chosen something. */
const hasMoved = (point: Point) => !isNear(point, lastPress)

type RowPoint = Point & Pick<PointerEvent, 'target' | 'currentTarget'>

/** Where the rail opens by itself, with the page's edge. */
const RAIL_PX = 356

/** Whether the rail, as it opens, would take a button of the row away from the pointer, or lie under it. */
function isInTheWay({ target, currentTarget, clientX }: RowPoint): boolean {
  const button = (target as Element).closest('button:not([data-row-primary-action])')
  const isOnButton = button !== null && button !== currentTarget && (currentTarget as Element).contains(button)
  return isOnButton || clientX > innerWidth - RAIL_PX
}

function withHover(
  child: Trigger,
  hover: ReturnType<typeof useDebouncedHoverPanel>,
  enter: () => void,
  onEnd?: () => void,
) {
  function leave() {
    hover.cancelHover()
    onEnd?.()
  }
  function point(event: RowPoint) {
    if (!hasMoved(event)) return
    enter()
    if (isInTheWay(event)) hover.handleMove(true)
  }
  // React reports no enter for an element that replaces another under a resting pointer, as a loaded row does.
  function move(event: RowPoint) {
    if (!hover.isHovering()) return point(event)
    if (isNear(event, lastMove)) return
    lastMove = { clientX: event.clientX, clientY: event.clientY }
    hover.handleMove(isInTheWay(event))
  }
  /** The focus of a click says only what was clicked. */
  function focus({ target }: Pick<FocusEvent, 'target'>) {
    if ((target as Element).matches(':focus-visible')) enter()
  }
  return cloneElement(child, {
    onPointerEnter: chain(child.props.onPointerEnter, point),
    onPointerMove: chain(child.props.onPointerMove, move),
    onFocus: chain(child.props.onFocus, focus),
    onPointerLeave: chain(child.props.onPointerLeave, leave),
    onBlur: chain(child.props.onBlur, leave),
  })
}

function chain<Event>(own: ((event: Event) => void) | undefined, then: (event: Event) => void) {
  return (event: Event) => {
    own?.(event)
    then(event)
  }
}
