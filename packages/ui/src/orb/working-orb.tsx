import { useSyncExternalStore } from 'react'
import { cn } from '../styles/class-names.ts'
import type { OrbState } from './orb-state.ts'
import type { OrbSize } from './presets.ts'
import { ThinkingOrb } from './thinking-orb.tsx'

interface WorkingOrbProps {
  state: OrbState
  size: OrbSize
  className?: string
}

/** An orb beside a text that says what it stands for. It stands still while the person wants less motion. */
export function WorkingOrb({ state, size, className }: WorkingOrbProps) {
  const paused = useSyncExternalStore(followAppMotion, appMotionReduced)
  return (
    <span
      aria-hidden="true"
      data-working-orb={state}
      className={cn('inline-block shrink-0', className)}
      style={{ width: size, height: size }}
    >
      <ThinkingOrb state={state} size={size} paused={paused} aria-hidden="true" />
    </span>
  )
}

/** Whether the page shows less motion, by the choice of the person or of their system. */
export const appMotionReduced = (): boolean => document.documentElement.getAttribute('data-motion') === 'reduced'

function followAppMotion(notify: () => void): () => void {
  const observer = new MutationObserver(notify)
  observer.observe(document.documentElement, { attributeFilter: ['data-motion'] })
  return () => observer.disconnect()
}
