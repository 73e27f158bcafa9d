import { useState, type ReactNode } from 'react'
import type { Glyph } from '../icons/glyph.ts'
import { SEMANTIC_ICONS } from '../icons/semantic-icons.ts'
import { cn } from '../styles/class-names.ts'
import { AvatarCount, AvatarOnlineIndicator, VerifiedTick } from './avatar-badges.tsx'
import { fallbackToneAttributes } from './fallback-tone.ts'

const SIZES = {
  xs: { box: 'size-6', initials: 'text-xs', icon: 16, padding: 'p-px' },
  sm: { box: 'size-8', initials: 'text-sm', icon: 20, padding: 'p-px' },
  md: { box: 'size-10', initials: 'text-md', icon: 24, padding: 'p-px' },
  lg: { box: 'size-12', initials: 'text-lg', icon: 28, padding: 'p-[1.5px]' },
  xl: { box: 'size-14', initials: 'text-xl', icon: 32, padding: 'p-0.5' },
  '2xl': { box: 'size-16', initials: 'text-display-xs', icon: 32, padding: 'p-0.5' },
} as const
type AvatarSize = keyof typeof SIZES

const PersonGlyph = SEMANTIC_ICONS['placeholder.person']

export interface AvatarProps {
  /** Default: "md". */
  size?: AvatarSize
  src?: string | null | undefined
  alt?: string
  /** Chooses the colours that stand in for a missing picture; neutral ones without it. */
  seed?: string | null | undefined
  // What stands in for a missing picture: the first that is given.
  initials?: string
  placeholderIcon?: Glyph
  placeholder?: ReactNode
  // The mark at the corner: the first that is given.
  status?: string
  verified?: boolean
  count?: number | string
  badge?: ReactNode
  border?: boolean
  /** Shows the focus ring of the control around it. */
  focusable?: boolean
  /** Round instead of square. */
  rounded?: boolean
  className?: string
  contentClassName?: string
}

/** A small picture of whatever has one. People have a `PersonAvatar`. */
export function Avatar(props: AvatarProps) {
  const { size = 'md', src, alt = '', seed, border = false, focusable = false, rounded = false } = props
  const [hasFailed, setHasFailed] = useState(false)
  const showsImage = Boolean(src) && !hasFailed
  const tone = showsImage ? {} : fallbackToneAttributes(seed)
  const isToned = 'data-fallback-tone' in tone
  return (
    <span
      data-avatar=""
      className={cn(
        'relative inline-flex shrink-0',
        SIZES[size].box,
        border && ['ring-1 ring-hairline', SIZES[size].padding],
        rounded && 'rounded-full',
        focusable &&
          'outline-offset-2 outline-focus-ring in-[:focus-visible]:outline-2 in-[:focus-visible]:outline-solid',
        props.className,
      )}
    >
      <span
        {...tone}
        className={cn(
          'grid size-full place-items-center overflow-hidden',
          rounded && 'rounded-full',
          !showsImage && !isToned && 'bg-surface-2',
          props.contentClassName,
        )}
      >
        {showsImage ? (
          <img
            data-avatar-img=""
            src={src!}
            alt={alt}
            draggable={false}
            className="size-full object-cover"
            onError={() => setHasFailed(true)}
          />
        ) : (
          <StandIn {...props} size={size} isToned={isToned} />
        )}
      </span>
      <CornerBadge {...props} size={size} />
    </span>
  )
}

function StandIn({
  size,
  initials,
  placeholderIcon: Icon,
  placeholder,
  isToned,
}: AvatarProps & { size: AvatarSize; isToned: boolean }) {
  const { icon } = SIZES[size]
  const neutral = !isToned && 'text-ink-4'
  if (initials) return <span className={cn('font-semibold', SIZES[size].initials, neutral)}>{initials}</span>
  if (Icon) return <Icon aria-hidden="true" size={icon} className={cn(neutral)} />
  return placeholder ?? <PersonGlyph aria-hidden="true" size={icon} className="text-ink-4" />
}

function CornerBadge({ size, status, verified, count, badge }: AvatarProps & { size: AvatarSize }) {
  if (status) return <AvatarOnlineIndicator size={size} status={status} />
  if (verified) return <VerifiedTick size={size} />
  if (count) return <AvatarCount count={count} />
  return badge && <span className="absolute right-0 bottom-0">{badge}</span>
}
