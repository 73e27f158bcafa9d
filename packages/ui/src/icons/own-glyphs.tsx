/*
 * Adds glyphs that take the same props as the icon set's: two drawn here through a shared stroked
 * frame, and a filled variant of a library icon.
 */
import { NavigationPointer01 } from '@untitledui/icons'
import type { GlyphProps } from './glyph.ts'

/** The reply glyph with a second arrowhead. */
export const ReplyAllGlyph = (props: GlyphProps) => (
  <Strokes {...props}>
    <path d="M7 14 2 9l5-5" />
    <path d="m12 14-5-5 5-5M7 9h4.4c3.36 0 5.04 0 6.324.654a6 6 0 0 1 2.622 2.622C21 13.56 21 15.24 21 18.6V20" />
  </Strokes>
)

export const PauseGlyph = (props: GlyphProps) => (
  <Strokes {...props}>
    <path d="M9.5 9v6M14.5 9v6" />
  </Strokes>
)

/**
 * The fill follows `color`, so that inside and outline match; a `fill` from the caller still wins.
 */
export const NavigationPointer01Solid = (props: GlyphProps) => (
  <NavigationPointer01 fill={props.color ?? 'currentColor'} {...props} />
)

/**
 * Attributes come last, so a caller can override any default, such as `aria-hidden`.
 */
function Strokes({ size = 24, color = 'currentColor', children, ...attributes }: GlyphProps) {
  return (
    <svg
      viewBox="0 0 24 24"
      width={size}
      height={size}
      stroke={color}
      strokeWidth={2}
      fill="none"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      {...attributes}
    >
      {children}
    </svg>
  )
}
