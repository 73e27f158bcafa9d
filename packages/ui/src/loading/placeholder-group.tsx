import { useEffect, useState, type ReactNode } from 'react'
import { cn } from '../styles/class-names.ts'
import { after } from './after.ts'

export const PLACEHOLDER_TIMING = {
  /** A load shorter than this shows no placeholder. */
  delayMs: 400,
  fadeOutMs: 150,
} as const

type Phase = 'holding' | 'placeholder' | 'leaving' | 'content'

interface PlaceholderGroupProps {
  loading: boolean
  /** What stands for the content while it loads. */
  placeholder: ReactNode
  children?: ReactNode
  className?: string | undefined
}

/** Shows its content, or a placeholder once loading takes a while. The placeholder fades away over the content. */
export function PlaceholderGroup({ loading, placeholder, children, className }: PlaceholderGroupProps) {
  const [phase, setPhase] = useState<Phase>(loading ? 'holding' : 'content')
  const next = phaseFor(phase, loading)
  if (next !== phase) setPhase(next)

  useEffect(() => {
    if (phase === 'holding') return after(PLACEHOLDER_TIMING.delayMs, () => setPhase('placeholder'))
    if (phase === 'leaving') return after(PLACEHOLDER_TIMING.fadeOutMs, () => setPhase('content'))
  }, [phase])

  const leaving = phase === 'leaving'
  return (
    <div data-placeholder-phase={phase} aria-busy={loading} className={cn('relative', className)}>
      {!loading && children}
      {(leaving || phase === 'placeholder') && (
        <div
          data-placeholder-group=""
          aria-hidden="true"
          className={cn(leaving && 'pointer-events-none absolute inset-0 animate-overlay-exit')}
        >
          <div className="animate-breathe">{placeholder}</div>
        </div>
      )}
    </div>
  )
}

function phaseFor(phase: Phase, loading: boolean): Phase {
  if (loading) return phase === 'placeholder' ? phase : 'holding'
  if (phase === 'placeholder') return 'leaving'
  return phase === 'leaving' ? phase : 'content'
}
