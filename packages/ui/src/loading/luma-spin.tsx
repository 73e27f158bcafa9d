import type { CSSProperties } from 'react'
import { cn } from '../styles/class-names.ts'

interface LumaSpinProps {
  /** Width and height in pixels. Default: 36. */
  size?: number | undefined
  /** The class that colours the rings. Default: "shadow-ink-2". */
  color?: string | undefined
  className?: string | undefined
}

const RING = 'absolute animate-luma-spin rounded-pill shadow-[inset_0_0_0_3px]'

/** Two rings that chase each other around a square, for a button that is busy. */
export const LumaSpin = ({ size = 36, color = 'shadow-ink-2', className }: LumaSpinProps) => (
  <span
    aria-hidden="true"
    className={cn('relative inline-block shrink-0', className)}
    style={{ width: size, height: size, ['--luma-half' as string]: `${Math.round(size / 2)}px` } as CSSProperties}
  >
    <span className={cn(RING, color)} />
    <span className={cn(RING, color, '[animation-delay:-1.25s]')} />
  </span>
)
