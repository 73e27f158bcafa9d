/*
 * Draws the icons of the connections screens. Most come from one factory, which fixes the paths
 * and the default size and line width and leaves the rest to the props. The spinner wraps the sync
 * icon, while the dots and the warning sign draw their own SVG because they use filled shapes.
 */
import { StrokeIcon } from '@zenqo/ui/icons/stroke-icon.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'

/**
 * Shared by three ticks that differ only in their default size and line width.
 */
const CHECK_PATHS = ['M5 12.5l4.5 4.5L19 7.5']
const SYNC_PATHS = ['M4 12a8 8 0 0 1 13.9-5.4L20 9', 'M20 4v5h-5', 'M20 12a8 8 0 0 1-13.9 5.4L4 15', 'M4 20v-5h5']
/**
 * Outline and short line are two subpaths of one string, so the icon below wraps it in an array.
 */
export const PHONE_PATH = 'M9 3h6a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H9a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2zM11 18h2'
export const CARD_QR_PATHS = ['M4 4h6v6H4z', 'M14 4h6v6h-6z', 'M4 14h6v6H4z', 'M14 14h2v2h-2zM20 14v2M14 20h2M20 20v-1']

/**
 * An `undefined` passed explicitly for `size` or `width` would replace the default through the
 * spread in `icon`; `className` has no default to lose.
 */
interface IconProps {
  size?: number
  width?: number
  className?: string | undefined
}

/**
 * The outer call runs once per icon when the module loads, so each component keeps its identity
 * between renders. The props are spread last and win over the defaults: `CheckIcon` with a size of
 * 20 keeps its line width of 2.2.
 */
const icon = (paths: readonly string[], size: number, width: number) => (props: IconProps) => (
  <StrokeIcon paths={paths} size={size} width={width} {...props} />
)

export const CheckIcon = icon(CHECK_PATHS, 16, 2.2)
export const ConsentTick = icon(CHECK_PATHS, 24, 2)
export const DoneTick = icon(CHECK_PATHS, 20, 2.4)
export const AddIcon = icon(['M12 5v14', 'M5 12h14'], 18, 1.8)
export const RemoveIcon = icon(['M6 6l12 12', 'M18 6L6 18'], 16, 2)
export const SyncIcon = icon(SYNC_PATHS, 16, 1.8)
export const PhoneIcon = icon([PHONE_PATH], 20, 1.6)
export const MacGlyph = icon(['M5 16V7a2 2 0 0 1 2-2h10a2 2 0 0 1 2 2v9z', 'M2.5 19h19'], 20, 1.6)
export const ExternalIcon = icon(
  ['M10 5H7a2 2 0 0 0-2 2v10a2 2 0 0 0 2 2h10a2 2 0 0 0 2-2v-3', 'M14 4h6v6', 'M20 4l-8 8'],
  17,
  1.7,
)
export const CopyIcon = icon(
  [
    'M11 9h7a2 2 0 0 1 2 2v7a2 2 0 0 1-2 2h-7a2 2 0 0 1-2-2v-7a2 2 0 0 1 2-2z',
    'M5.5 15A2 2 0 0 1 4 13V6a2 2 0 0 1 2-2h7a2 2 0 0 1 2 1.5',
  ],
  16,
  1.9,
)
export const LinkIcon = icon(
  [
    'M10 13.5a4.5 4.5 0 0 0 6.7.5l2.8-2.8a4.5 4.5 0 0 0-6.4-6.4L12 6',
    'M14 10.5a4.5 4.5 0 0 0-6.7-.5l-2.8 2.8a4.5 4.5 0 0 0 6.4 6.4L12 18',
  ],
  16,
  1.9,
)

/**
 * Passes on its own defaults, 18 and 1.7, so the 16 and 1.8 of `SyncIcon` never apply here.
 */
export const SpinIcon = ({ size = 18, width = 1.7, className }: IconProps) => (
  <SyncIcon size={size} width={width} className={cn('animate-spin', className)} />
)

/**
 * The centres 5, 12 and 19 with a radius of 1.8 span 3.2 to 20.8, centred in the 24-unit box. The
 * icon is hidden from screen readers, so its button needs a label.
 */
export const DotsIcon = ({ className }: Pick<IconProps, 'className'>) => (
  <svg viewBox="0 0 24 24" width={18} height={18} fill="currentColor" aria-hidden="true" className={className}>
    {[5, 12, 19].map(x => (
      <circle key={x} cx={x} cy={12} r={1.8} />
    ))}
  </svg>
)

/** `cut` is the colour behind the icon, so that the exclamation mark reads as cut out. */
export const WarnIcon = ({ size, cut, className }: { size: number; cut: string; className?: string }) => (
  <svg viewBox="0 0 24 24" width={size} height={size} aria-hidden="true" className={className}>
    <path fill="currentColor" d="M10.3 3.9a2 2 0 0 1 3.4 0l8.3 14.1a2 2 0 0 1-1.7 3H3.7A2 2 0 0 1 2 18z" />
    <path d="M12 9v4.5M12 17.2v.1" stroke={cut} strokeWidth={2.2} strokeLinecap="round" />
  </svg>
)
