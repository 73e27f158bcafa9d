import { createContext, use, useLayoutEffect, type ReactNode } from 'react'
import { type Outcome, startPreviewMeasurement } from '../../telemetry/preview-diagnostics.ts'
import { useViewActive } from './retained-views.tsx'

/** Announces what the main area shows, as a window event. */
export const READY = 'zenqo:primary-content-ready'

export type ReadyOutcome = Outcome

/** From the document's start; only the first report counts. */
const startup = startPreviewMeasurement('startup.document', 0)

const RevealContext = createContext<(() => void) | null>(null)

export interface PrimaryContentBoundaryProps {
  /** Called when a view below has something to show. */
  onReady: () => void
  /** Default: true. */
  enabled?: boolean
  children: ReactNode
}

export const PrimaryContentBoundary = ({ onReady, enabled = true, children }: PrimaryContentBoundaryProps) => (
  <RevealContext value={enabled ? onReady : null}>{children}</RevealContext>
)

/** For the view that fills the main area: whether its first content, or its empty or error state, is on screen. */
export function usePrimaryViewReady(ready: boolean, outcome: ReadyOutcome = 'content'): void {
  const active = useViewActive()
  const reveal = use(RevealContext)
  useLayoutEffect(() => {
    if (!active || !ready) return
    startup.ready(outcome)
    reveal?.()
    window.dispatchEvent(new CustomEvent(READY, { detail: outcome }))
  }, [active, ready, outcome, reveal])
}

/** Content counts even beside an error. */
export function readyOutcome(hasContent: boolean, error: unknown): ReadyOutcome {
  if (hasContent) return 'content'
  return error ? 'error' : 'empty'
}
