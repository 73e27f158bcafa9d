import { Button } from '@zenqo/ui/buttons/button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ComponentProps, ReactNode } from 'react'

export const RETRY = 'Retry'
export const TRY_LATER = 'Something went wrong. Try again in a moment.'

/** A quiet paragraph above or below a card. */
export const Note = ({ className, ...attributes }: ComponentProps<'p'>) => (
  <p className={cn('type-secondary px-1 text-ink-3', className)} {...attributes} />
)

export const StatusLine = (props: ComponentProps<'p'>) => <Note role="status" {...props} />

/** A ref for a message that may appear outside the scrolled part of its page or dialog. */
export const scrollIntoSight = (element: HTMLElement | null) => void element?.scrollIntoView({ block: 'nearest' })

export interface ErrorLineProps {
  children: ReactNode
  /** Shows a button after the message. */
  onRetry?: (() => unknown) | undefined
  retryLabel?: string | undefined
  disabled?: boolean
  className?: string | undefined
}

export const ErrorLine = ({ children, onRetry, retryLabel = RETRY, disabled, className }: ErrorLineProps) => (
  <div
    ref={scrollIntoSight}
    role="alert"
    className={cn('flex scroll-my-4 items-center justify-between gap-4 px-1', className)}
  >
    <p className="type-secondary text-danger">{children}</p>
    {onRetry && (
      <Button variant="secondary" size="sm" disabled={disabled} onClick={() => void onRetry()}>
        {retryLabel}
      </Button>
    )}
  </div>
)

/** Takes the place of a section that could not be loaded. */
export const SettingsLoadError = ({ title, body, onRetry }: { title: string; body?: string; onRetry(): unknown }) => (
  <div role="alert" className="h-96">
    <EmptyState
      variant="action"
      icon={SEMANTIC_ICONS['status.error']}
      title={title}
      body={body}
      action={
        <Button variant="secondary" size="sm" onClick={() => void onRetry()}>
          {RETRY}
        </Button>
      }
    />
  </div>
)
