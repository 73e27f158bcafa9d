import { isSameJson } from '@zenqo/contracts/json.ts'
import { createContext, use, useSyncExternalStore, type ReactNode } from 'react'
import { observeExtensionState, readExtensionState, type ExtensionState } from './presence.ts'

const ExtensionStateContext = createContext<ExtensionState | null>(null)
const observeNothing = () => () => {}

let snapshot = readExtensionState()

function getSnapshot(): ExtensionState {
  const current = readExtensionState()
  if (!isSameJson(current, snapshot)) snapshot = current
  return snapshot
}

/** Shares one observer of the browser extension among the views below. */
export const ExtensionStateProvider = ({ children }: { children: ReactNode }) => (
  <ExtensionStateContext value={useSyncExternalStore(observeExtensionState, getSnapshot)}>
    {children}
  </ExtensionStateContext>
)

/** Works outside the provider too, with an observer of its own. */
export function useExtensionState(): ExtensionState {
  const isProvided = use(ExtensionStateContext) !== null
  return useSyncExternalStore(isProvided ? observeNothing : observeExtensionState, getSnapshot)
}
