import { Button } from '@zenqo/ui/buttons/button.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ReactNode } from 'react'

export const ContextPanelLoading = ({ label = 'Loading context' }: { label?: string }) => (
  <div role="status" aria-busy="true" aria-label={label} className="flex animate-breathe flex-col gap-3 p-5">
    <div className="h-24 rounded-lg bg-surface-2" />
    <div className="h-3 w-2/3 rounded-xs bg-surface-2" />
    <div className="h-3 w-1/2 rounded-xs bg-surface-2" />
    <div className="mt-2 h-36 rounded-lg bg-surface-2" />
  </div>
)

export interface ContextPanelUnavailableProps {
  title: string
  detail?: string | null | undefined
  onRetry?: (() => void) | undefined
}

export const ContextPanelUnavailable = ({ title, detail, onRetry }: ContextPanelUnavailableProps) => (
  <div className="flex h-full flex-col items-center justify-center gap-1.5 p-8 text-center">
    <p className="type-row-dense text-ink-1">{title}</p>
    {detail && <p className="type-secondary text-ink-3">{detail}</p>}
    {onRetry && (
      <Button variant="link" size="sm" className="mt-2" onClick={() => onRetry()}>
        Try again
      </Button>
    )}
  </div>
)

export interface PanelRefreshNoticeProps {
  children: ReactNode
  retryLabel?: string
  onRetry: () => void
  className?: string
}

/** A strip for data that is shown but could not be refreshed. */
export const PanelRefreshNotice = ({ children, retryLabel = 'Retry', onRetry, className }: PanelRefreshNoticeProps) => (
  <div
    role="status"
    className={cn(
      'type-caption flex shrink-0 items-center gap-2 bg-warning-tint py-1.5 pr-2 pl-5 text-ink-2',
      className,
    )}
  >
    <p className="flex-1">{children}</p>
    <Button variant="tertiary" size="sm" onClick={() => onRetry()}>
      {retryLabel}
    </Button>
  </div>
)
