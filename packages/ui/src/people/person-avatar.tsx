import { useEffect, useRef, useState, type RefObject } from 'react'
import { SEMANTIC_ICONS } from '../icons/semantic-icons.ts'
import { cn } from '../styles/class-names.ts'
import { fallbackToneAttributes } from './fallback-tone.ts'
import { personInitials } from './initials.ts'
import { portraitInitialsSize, portraitRadius } from './portrait-geometry.ts'
import { usePersonAvatarSource } from './portrait-source.ts'

const SIZES = {
  xs: { side: 24, box: 'size-6' },
  sm: { side: 32, box: 'size-8' },
  md: { side: 40, box: 'size-10' },
  lg: { side: 48, box: 'size-12' },
  xl: { side: 56, box: 'size-14' },
  '2xl': { side: 64, box: 'size-16' },
} as const
const PersonGlyph = SEMANTIC_ICONS['placeholder.person']

interface PersonAvatarProps {
  name: string
  /** Chooses the colours. Default: the name. */
  seed?: string | null | undefined
  src?: string | null | undefined
  /** Default: "md". */
  size?: keyof typeof SIZES
  /** Exact side in pixels, in place of the size. */
  pixels?: number | undefined
  initials?: string
  alt?: string
  /** Without `pixels`, the class may size the portrait. */
  className?: string | undefined
  /** Which part of the photo stays in view. Default: "center 28%". */
  imagePosition?: string
}

/** A person's portrait: initials on their own colours, under the photo once that has loaded. */
export function PersonAvatar({
  name,
  seed,
  src,
  size = 'md',
  pixels,
  initials = personInitials(name),
  alt = '',
  className,
  imagePosition = 'center 28%',
}: PersonAvatarProps) {
  const root = useRef<HTMLSpanElement>(null)
  const measured = useMeasuredWidth(root, pixels === undefined && className !== undefined)
  const side = pixels ?? measured ?? SIZES[size].side
  const photo = usePersonAvatarSource(src, Math.ceil(side * (globalThis.devicePixelRatio || 1)))
  const [failed, setFailed] = useState<string | null>(null)
  const tone = fallbackToneAttributes(seed ?? name)
  const isToned = 'data-fallback-tone' in tone

  return (
    <span
      ref={root}
      data-person-avatar=""
      {...tone}
      className={cn(
        'relative inline-grid shrink-0 place-items-center overflow-hidden rounded-(--portrait-radius) select-none',
        SIZES[size].box,
        !isToned && 'bg-surface-2 text-ink-3',
        className,
      )}
      style={{
        ['--portrait-radius' as string]: `${portraitRadius(side)}px`,
        width: pixels,
        height: pixels,
      }}
    >
      {initials ? (
        <span
          aria-hidden="true"
          className="leading-none font-semibold"
          style={{ fontSize: portraitInitialsSize(side) }}
        >
          {initials}
        </span>
      ) : (
        <PersonGlyph aria-hidden="true" size={side / 2} />
      )}
      {photo && photo !== failed && (
        <img
          src={photo}
          alt={alt}
          draggable={false}
          className="absolute inset-0 size-full object-cover"
          style={{ objectPosition: imagePosition }}
          onError={() => setFailed(photo)}
        />
      )}
    </span>
  )
}

/** The width that the class gives; null until it is known, or while nobody asks for it. */
function useMeasuredWidth(element: RefObject<HTMLElement | null>, isWanted: boolean): number | null {
  const [width, setWidth] = useState<number | null>(null)
  useEffect(() => {
    if (!isWanted || !element.current) return
    const observer = new ResizeObserver(([entry]) => {
      const measured = entry?.contentRect.width ?? 0
      if (measured > 0) setWidth(measured)
    })
    observer.observe(element.current)
    return () => observer.disconnect()
  }, [element, isWanted])
  return isWanted ? width : null
}
