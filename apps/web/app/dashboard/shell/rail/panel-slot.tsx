import { Suspense, useState, type ReactNode } from 'react'
import { ContextPanelLoading, ContextPanelUnavailable } from '../../rail/panel-states.tsx'
import type { ContextPanelView, PanelProps } from '../../rail/views.ts'
import { ErrorBoundary } from '../error-boundary.tsx'
import { forgetFailedLoads, getPanel } from './panel-registry.ts'
import './panels.ts'

export function ViewPanelSlot({ view, onClose }: PanelProps<ContextPanelView>) {
  // Held, since swapping the lazy component for the loaded one would remount the panel.
  const [Panel] = useState(() => getPanel(view.type)?.component)
  if (!Panel) return <ContextPanelUnavailable title={view.type} detail="No panel registered for this view." />
  return <Panel view={view} onClose={onClose} />
}

const PanelFallback = ({ reset }: { reset: () => void }) => (
  <ContextPanelUnavailable title="Something went wrong rendering this panel." onRetry={reset} />
)

function handleError(error: unknown) {
  console.error('[context-panel]', error)
  forgetFailedLoads()
}

/** Keeps a panel's failure, or its loading, from reaching the rest of the window. */
export const PanelErrorBoundary = ({ children }: { children: ReactNode }) => (
  <ErrorBoundary fallback={PanelFallback} onError={handleError}>
    <Suspense fallback={<ContextPanelLoading />}>{children}</Suspense>
  </ErrorBoundary>
)
