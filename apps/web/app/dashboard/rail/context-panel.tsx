import { systemTime } from '@zenqo/contracts/time.ts'
import { createContext, use, useLayoutEffect, useRef, useState, useSyncExternalStore, type ReactNode } from 'react'
import { useRouteStateRegistration } from '../navigation/route-state.ts'
import { usePathname } from '../navigation/router.ts'
import { isTypingTarget } from '../shell-signals/typing-target.ts'
import { type ContextPanelDispatch, type ContextPanelState, createContextPanelStore } from './context-panel-store.ts'
import type { RailSnapshot } from './state/rail-state.ts'
import { getSectionKey } from './view-keys.ts'
import type { ContextPanelView } from './views.ts'

export type { AgentLayer, ComposeRequest, ContextPanelDispatch, ContextPanelState } from './context-panel-store.ts'

// Two contexts, so that a component that only dispatches doesn't render again when the rail changes.
const StateContext = createContext<ContextPanelState | null>(null)
const DispatchContext = createContext<ContextPanelDispatch | null>(null)

export const useContextPanelStateOptional = (): ContextPanelState | null => use(StateContext)

export function useContextPanelState(): ContextPanelState {
  const state = use(StateContext)
  if (!state) throw new Error('useContextPanelState must be used within ContextPanelProvider')
  return state
}

/** The object and its operations keep their identity for the provider's life. */
export function useContextPanelDispatch(): ContextPanelDispatch {
  const dispatch = use(DispatchContext)
  if (!dispatch) throw new Error('useContextPanelDispatch must be used within ContextPanelProvider')
  return dispatch
}

export interface ContextPanelProviderProps {
  /** Read once. */
  initialView?: ContextPanelView | null
  /** With another value the rail and its layers start over. The children stay mounted. */
  securityKey?: unknown
  children: ReactNode
}

function isTypingInRail(): boolean {
  const focused = document.activeElement
  return isTypingTarget(focused) && Boolean(focused?.closest('[data-rail-class]'))
}

const isRecordingInRail = () => document.querySelector('[data-rail-class] [data-unsaved-input]') !== null

/** Not where the rail lies over the page, or shows the open conversation's context without a preview. */
const isBesidePage = () =>
  document.querySelector('[data-rail-layout="reserved"]:not([data-rail-class="chat"])') !== null

/** Whether the pointer is on the page or a layer over it, or a menu is open. */
const isPageInUse = () => document.querySelector('main:hover, [data-base-ui-portal]:hover, [role=menu]') !== null

/** Holds the state of the right-hand rail. Needs the router. */
export function ContextPanelProvider({ initialView, securityKey, children }: ContextPanelProviderProps) {
  const [store] = useState(() =>
    createContextPanelStore(systemTime, { initialView, isTypingInRail, isRecordingInRail, isBesidePage, isPageInUse }),
  )
  const state = useSyncExternalStore(store.subscribe, store.getState)
  return (
    <DispatchContext value={store.dispatch}>
      <RailLifecycle store={store} securityKey={securityKey} />
      <StateContext value={state}>{children}</StateContext>
    </DispatchContext>
  )
}

/**
 * Rendered before the children, so that its layout effects run first: what a page selects on arrival, and what the
 * router restores in its own layout effect, both outlast the section's reset.
 */
function RailLifecycle({
  store,
  securityKey,
}: {
  store: ReturnType<typeof createContextPanelStore>
  securityKey: unknown
}) {
  const section = getSectionKey(usePathname())
  const previous = useRef({ section, securityKey })
  useLayoutEffect(() => {
    if (previous.current.securityKey !== securityKey) store.reset()
    else if (previous.current.section !== section) store.dispatch.resetSection()
    previous.current = { section, securityKey }
  }, [store, section, securityKey])
  useLayoutEffect(() => () => store.dispatch.cancelScheduledHover(), [store])
  useRouteStateRegistration({
    key: 'context-panel.rail',
    capture: store.capture,
    restore: snapshot => store.restore(snapshot as RailSnapshot),
  })
  return null
}
