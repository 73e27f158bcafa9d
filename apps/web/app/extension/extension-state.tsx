import { isSameJson } from '@zenqo/contracts/json.ts'
import { createContext, use, useEffect, useState, type ReactNode } from 'react'
import { observeExtensionState, readExtensionState, type ExtensionState } from './presence.ts'

const ExtensionStateContext = createContext<ExtensionState | null>(null)

/** Shares one observer of the browser extension among the views below. */
export const ExtensionStateProvider = ({ children }: { children: ReactNode }) => (
  <ExtensionStateContext value={useObservedState(true)}>{children}</ExtensionStateContext>
)

/** Works outside the provider too, with an observer of its own. */
export function useExtensionState(): ExtensionState {
  const provided = use(ExtensionStateContext)
  const own = useObservedState(provided === null)
  return provided ?? own
}

function useObservedState(enabled: boolean): ExtensionState {
  const [state, setState] = useState(readExtensionState)
  useEffect(() => {
    if (!enabled) return
    // The extension may have marked the page since the first render.
    const current = readExtensionState()
    setState(rendered => (isSameJson(rendered, current) ? rendered : current))
    return observeExtensionState(setState)
  }, [enabled])
  return state
}
