/*
 * Shows the product mark alone or followed by the name.
 */
import type { SVGProps } from 'react'
import { cn } from '../styles/class-names.ts'
import { Mark } from './mark.tsx'

interface LogoProps extends SVGProps<SVGSVGElement> {
  /** Whether the name follows the mark. Default: false. */
  wordmark?: boolean
  /** Font size of the name in pixels. Default: 16. */
  wordmarkSize?: number
}

export function Logo({ wordmark = false, wordmarkSize = 16, className, ...attributes }: LogoProps) {
  if (!wordmark) return <Mark className={className} {...attributes} />
  // The name is read as text here, so the mark is hidden to avoid reading it twice. Its size is in
  // em and follows the font: at 16 pixels it is about 11.5 high and 9.6 wide.
  return (
    <span
      className={cn(
        'inline-flex items-baseline gap-[0.25em] font-sans leading-none font-semibold tracking-[-0.01em]',
        className,
      )}
      style={{ fontSize: wordmarkSize }}
    >
      <Mark
        {...attributes}
        role="presentation"
        aria-label={undefined}
        aria-hidden="true"
        className="h-[0.72em] w-[0.6em] shrink-0"
      />
      zenqo
    </span>
  )
}
