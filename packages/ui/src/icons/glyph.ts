import type { ComponentType, SVGProps } from 'react'

export interface GlyphProps extends SVGProps<SVGSVGElement> {
  /** Width and height in pixels. Default: 24. */
  size?: number
  /** The stroke. Default: the text colour around the glyph. */
  color?: string
}

/** An icon drawn in strokes on a grid of 24 units, hidden from assistive technology unless a caller says otherwise. */
export type Glyph = ComponentType<GlyphProps>
