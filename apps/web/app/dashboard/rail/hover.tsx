import { cloneElement, useRef, type DOMAttributes, type ReactElement } from 'react'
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
  function leave() {
    hover.cancelHover()
    onPreviewEnd?.()
  }
  return (
    <HoverTrigger enter={enter} leave={leave}>
      {children}
    </HoverTrigger>
  )
}

export interface HoverCompanyProps extends HoverProps {
  companyId?: string | null | undefined
  companyName?: string | undefined
}

export function HoverCompany({ children, companyId, companyName, delay }: HoverCompanyProps) {
  const hover = useDebouncedHoverPanel({ delay })
  if (!companyId) return children
  return (
    <HoverTrigger enter={() => hover.handleCompanyHover(companyId, companyName)} leave={hover.cancelHover}>
      {children}
    </HoverTrigger>
  )
}

export interface HoverTaskProps extends HoverProps {
  taskId?: string | null | undefined
  known?: KnownTask | undefined
}

export function HoverTask({ children, taskId, known, delay }: HoverTaskProps) {
  const hover = useDebouncedHoverPanel({ delay })
  if (!taskId) return children
  return (
    <HoverTrigger enter={() => hover.handleTaskHover(taskId, 'tasks-shell', known)} leave={hover.cancelHover}>
      {children}
    </HoverTrigger>
  )
}

function HoverTrigger({ children, enter, leave }: { children: Trigger; enter: () => void; leave: () => void }) {
  const isInside = useRef(false)
  function onEnter() {
    isInside.current = true
    enter()
  }
  function onLeave() {
    isInside.current = false
    leave()
  }
  // React reports no enter for an element that replaces another under a resting pointer, as a loaded row does.
  function onMove() {
    if (!isInside.current) onEnter()
  }
  return cloneElement(children, {
    onPointerEnter: chain(children.props.onPointerEnter, onEnter),
    onPointerMove: chain(children.props.onPointerMove, onMove),
    onFocus: chain(children.props.onFocus, onEnter),
    onPointerLeave: chain(children.props.onPointerLeave, onLeave),
    onBlur: chain(children.props.onBlur, onLeave),
  })
}

function chain<Event>(own: ((event: Event) => void) | undefined, then: () => void) {
  return (event: Event) => {
    own?.(event)
    then()
  }
}
