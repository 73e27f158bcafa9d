import { Button } from '@zenqo/ui/buttons/button.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ReactNode } from 'react'

export interface RetryNoticeProps {
  children: ReactNode
  retryLabel: string
  /** A retry that fails again shows up as the caller's error, so its rejection is dropped here. */
  onRetry: () => unknown
  role?: 'alert' | 'status'
  className?: string
}

/** One line about a failed read, with its retry button. */
export const RetryNotice = ({ children, retryLabel, onRetry, role = 'alert', className }: RetryNoticeProps) => (
  <div role={role} className={cn('type-secondary flex flex-wrap items-center gap-x-2 px-6 py-2 text-ink-3', className)}>
    {children}
    <Button variant="tertiary" size="sm" onClick={() => void Promise.allSettled([onRetry()])}>
      {retryLabel}
    </Button>
  </div>
)
