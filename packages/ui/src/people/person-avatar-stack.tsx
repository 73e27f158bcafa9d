import { SEMANTIC_ICONS } from '../icons/semantic-icons.ts'
import { cn } from '../styles/class-names.ts'
import { PersonAvatar } from './person-avatar.tsx'
import { portraitGeometry, portraitRadius, portraitStackOffset, portraitStackWidth } from './portrait-geometry.ts'

export const PORTRAIT_STACK = { size: 28, faces: 3 } as const
const PeopleGlyph = SEMANTIC_ICONS['status.people']

/** Width that a full stack takes with its rings, for what stands in its place while it loads. */
export const portraitStackSlot = (size: number) =>
  portraitStackWidth(size, PORTRAIT_STACK.faces) + 2 * portraitGeometry.ring

interface StackedPerson {
  id: string
  name: string
  /** Chooses the colours. Default: the id. */
  seed?: string
  src?: string | null
}

interface PersonAvatarStackProps {
  people: readonly StackedPerson[]
  /** Accessible name of the whole group; the faces are decoration. */
  label: string
  /** Side of a portrait in pixels. Default: 28. */
  size?: number
  /** Default: "fixed", as wide as a full stack. */
  slot?: 'fixed' | 'fit'
  className?: string
}

/** The first faces of a group, overlapping. */
export function PersonAvatarStack({
  people,
  label,
  size = PORTRAIT_STACK.size,
  slot = 'fixed',
  className,
}: PersonAvatarStackProps) {
  const faces = people.slice(0, PORTRAIT_STACK.faces)
  const width = slot === 'fixed' ? portraitStackSlot(size) : portraitStackWidth(size, faces.length)
  return (
    <span
      role="img"
      aria-label={label}
      className={cn('inline-flex shrink-0 items-center', className)}
      style={{ width }}
    >
      {faces.length === 0 && (
        <span
          data-stack-empty=""
          aria-hidden="true"
          className="grid place-items-center bg-surface-2 text-ink-5"
          style={{ width: size, height: size, borderRadius: portraitRadius(size) }}
        >
          <PeopleGlyph size={size / 2} />
        </span>
      )}
      {faces.map(({ id, name, seed = id, src }, place) => (
        <span
          key={id}
          data-stack-face=""
          aria-hidden="true"
          className="isolate flex"
          style={{
            marginLeft: place === 0 ? 0 : -portraitStackOffset(size),
            borderRadius: portraitRadius(size) + 1,
            boxShadow: `0 0 0 ${portraitGeometry.ring}px var(--portrait-stack-ring, var(--surface-0))`,
          }}
        >
          <PersonAvatar name={name} seed={seed} src={src} pixels={size} />
        </span>
      ))}
    </span>
  )
}
