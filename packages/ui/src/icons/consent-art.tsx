import type { ReactNode } from 'react'
import { cn } from '../styles/class-names.ts'
import { Mark } from './mark.tsx'

const LIGHT = 'bg-(--connect-logo) text-[#141414]'
const DARK = 'bg-[radial-gradient(circle_at_30%_20%,#2a2f2c,#171918_70%)] text-[#f5f5f5]'

interface ConsentArtProps {
  /** What is to be connected. It floats over the corner in a square of 42 pixels. */
  tile?: ReactNode
  dark?: boolean
  className?: string | undefined
}

/** The product's tile at the top of a consent sheet. */
export const ConsentArt = ({ tile, dark = false, className }: ConsentArtProps) => (
  <div
    aria-hidden="true"
    className={cn(
      'relative mx-auto grid size-19 shrink-0 place-items-center rounded-[18px] shadow-[0_12px_32px_rgb(0_0_0/0.18)] ring-1 ring-hairline-strong',
      dark ? DARK : LIGHT,
      className,
    )}
  >
    <Mark width={26} height={31} />
    {tile && (
      <div className="zenqo-float absolute -top-3.5 -left-7 flex size-10.5 items-center justify-center overflow-hidden rounded-[11px] bg-surface-3 text-ink-1 shadow-[0_2px_8px_rgb(0_0_0/0.14)] ring-1 ring-hairline-strong">
        {tile}
      </div>
    )}
  </div>
)
