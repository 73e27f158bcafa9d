import { cn } from '@zenqo/ui/styles/class-names.ts'

const PRIORITY_DOT: Readonly<Record<string, string>> = {
  low: 'bg-brand',
  medium: 'bg-warning',
  high: 'bg-success',
  urgent: 'bg-danger',
}

export const PriorityDot = ({ priority }: { priority: string }) => (
  <span aria-hidden="true" className={cn('size-1.5 shrink-0 rounded-full', PRIORITY_DOT[priority])} />
)
