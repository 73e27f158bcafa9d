/*
 * Shows an error as an alert, and renders nothing while there is none.
 */
import { cn } from '@zenqo/ui/styles/class-names.ts'

export const ErrorLine = ({ error, className }: { error: string | null; className?: string }) =>
  error && (
    <p role="alert" className={cn('type-secondary text-danger', className)}>
      {error}
    </p>
  )
