interface StrokeIconProps {
  /** Path data on a grid of 24 units, one stroke each. */
  paths: readonly string[]
  size: number
  /** The stroke width. Default: 1.7. */
  width?: number | undefined
  className?: string | undefined
}

/** An outline icon in the current text colour, for shapes that the icon set lacks. */
export const StrokeIcon = ({ paths, size, width = 1.7, className }: StrokeIconProps) => (
  <svg
    viewBox="0 0 24 24"
    width={size}
    height={size}
    fill="none"
    stroke="currentColor"
    strokeWidth={width}
    strokeLinecap="round"
    strokeLinejoin="round"
    aria-hidden="true"
    className={className}
  >
    {paths.map(path => (
      <path key={path} d={path} />
    ))}
  </svg>
)
