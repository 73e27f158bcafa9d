import { cn } from '@zenqo/ui/styles/class-names.ts'

export interface AttentionDotProps {
  /** Null where something else says so. Default: "Needs attention". */
  label?: string | null
  className?: string
}

export const AttentionDot = ({ label = 'Needs attention', className }: AttentionDotProps) => (
  <span
    {...(label === null ? { 'aria-hidden': true } : { role: 'img', 'aria-label': label })}
    className={cn('inline-block size-[7px] shrink-0 rounded-pill bg-(--state-attention)', className)}
  />
)
