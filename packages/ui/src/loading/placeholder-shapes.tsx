import { portraitRadius } from '../people/portrait-geometry.ts'
import { cn } from '../styles/class-names.ts'

const TONE = { primary: 'bg-hairline-strong', secondary: 'bg-hairline' } as const
const HEIGHT = { text: 'h-2.5', meta: 'h-2' } as const

interface PlaceholderBarProps {
  /** Pixels, or a length such as "70%". */
  width: number | string
  /** Default: "primary". */
  tone?: keyof typeof TONE | undefined
  /** Default: "text". */
  size?: keyof typeof HEIGHT | undefined
  className?: string | undefined
}

/** Stands where a line of text will be. */
export const PlaceholderBar = ({ width, tone = 'primary', size = 'text', className }: PlaceholderBarProps) => (
  <div
    data-placeholder-bar={tone}
    className={cn('shrink-0 rounded-xs', TONE[tone], HEIGHT[size], className)}
    style={{ width }}
  />
)

/** Stands where a portrait will be. */
export const PlaceholderTile = ({ size, className }: { size: number; className?: string | undefined }) => (
  <div
    data-placeholder-tile=""
    className={cn('shrink-0 bg-hairline', className)}
    style={{ width: size, height: size, borderRadius: portraitRadius(size) }}
  />
)
