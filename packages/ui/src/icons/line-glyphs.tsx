/*
 * Turns short lists of paths and rectangles into icon components that take the text colour around
 * them. The shapes stay on a fixed grid while the size and stroke width vary with each use.
 */
import type { SVGProps } from 'react'

type Shape = readonly ['path', { d: string }] | readonly ['rect', Record<'x' | 'y' | 'width' | 'height' | 'rx', number>]

interface LineGlyphProps extends SVGProps<SVGSVGElement> {
  /** Width and height in pixels. Default: 16. */
  size?: number
}

/** Makes a glyph of shapes on a grid of 24 units. Its strokes look as strong at every size. */
export function glyph(shapes: readonly Shape[]) {
  // Each call of `glyph` makes a new component type, so call it once at module level; inside a
  // render, React would remount the icon every time.
  return function DuplicateGlyph({ size = 16, ...attributes }: LineGlyphProps) {
    return (
      <svg
        viewBox="0 0 24 24"
        width={size}
        height={size}
        fill="none"
        stroke="currentColor"
        strokeWidth={strokeFor(size)}
        strokeLinecap="round"
        strokeLinejoin="round"
        aria-hidden="true"
        {...attributes}
      >
        {shapes.map(([kind, shape]) =>
          kind === 'path' ? <path key={shape.d} {...shape} /> : <rect key={`${shape.x} ${shape.y}`} {...shape} />,
        )}
      </svg>
    )
  }
}

/**
 * The width is in grid units and scales with the icon: 2 at 16 pixels draws about 1.3 pixels, 1.8
 * at 24 draws 1.8. A constant 2 would look heavier on large icons.
 */
export function strokeFor(size: number): number {
  if (size >= 24) return 1.8
  return size >= 20 ? 1.9 : 2
}

export const MergeGlyph = glyph([['path', { d: 'M5 19 19 5M10 5H5v5M14 19h5v-5' }]])

export const DifferentGlyph = glyph([
  ['rect', { x: 4, y: 4, width: 16, height: 16, rx: 4 }],
  ['path', { d: 'M9 12h6' }],
])

export const ArchiveGlyph = glyph([
  ['rect', { x: 3, y: 4, width: 18, height: 5, rx: 1.5 }],
  ['path', { d: 'M5 9v8.5A2.5 2.5 0 0 0 7.5 20h9a2.5 2.5 0 0 0 2.5-2.500V9M10 13h4' }],
])

export const RestoreGlyph = glyph([['path', { d: 'M4 4v5h5M4.5 9A8.5 8.5 0 1 1 3.5 13' }]])

export const MailGlyph = glyph([
  ['rect', { x: 3, y: 5, width: 18, height: 14, rx: 3 }],
  ['path', { d: 'm4 7.5 8 6 8-6' }],
])

export const CheckGlyph = glyph([['path', { d: 'm5 12.5 4.5 4.500L19 7.5' }]])
