import { useEffect, useState, type ReactNode } from 'react'
import { WorkingOrb } from '../orb/working-orb.tsx'
import { cn } from '../styles/class-names.ts'
import { after } from './after.ts'

const LABEL = 'Loading'

interface FullPageLoaderProps {
  /** Whether the page is loading. */
  active: boolean
  /** How long a load stays unseen, in milliseconds. Default: 150. */
  delayMs?: number
  /** Default: 300. */
  fadeOutMs?: number
  className?: string
  children?: ReactNode
}

type Phase = 'hidden' | 'showing' | 'fading' | 'gone'

/** Covers the window while the page loads. Once it has faded it is gone for good: another load mounts another one. */
export function FullPageLoader({ active, delayMs = 150, fadeOutMs = 300, className, children }: FullPageLoaderProps) {
  const [phase, setPhase] = useState<Phase>(active && delayMs === 0 ? 'showing' : 'hidden')
  if (phase === 'hidden' && active && delayMs === 0) setPhase('showing')
  if (phase === 'showing' && !active) setPhase('fading')

  const waitsToShow = phase === 'hidden' && active
  useEffect(() => {
    if (waitsToShow) return after(delayMs, () => setPhase('showing'))
  }, [waitsToShow, delayMs])
  const fades = phase === 'fading'
  useEffect(() => {
    if (fades) return after(fadeOutMs, () => setPhase('gone'))
  }, [fades, fadeOutMs])

  if (phase === 'hidden' || phase === 'gone') return null
  return (
    <div
      role="status"
      aria-live="polite"
      aria-label={LABEL}
      className={cn('fixed inset-0 z-[9999] flex flex-col items-center justify-center gap-4 bg-canvas', className)}
      style={{ opacity: fades ? 0 : 1, transition: `opacity ${fadeOutMs}ms` }}
    >
      <WorkingOrb state="solving" size={64} />
      {children}
    </div>
  )
}
