import { cn } from '../styles/class-names.ts'

// Small marks at the lower right corner of an avatar.

const ONLINE_SIDES = { xs: 6, sm: 8, md: 10, lg: 12, xl: 14, '2xl': 16, '3xl': 18, '4xl': 20 } as const
const SEAL_SIDES = { xs: 10, sm: 12, md: 14, lg: 16, xl: 18, '2xl': 20, '3xl': 24, '4xl': 32 } as const
type BadgeSize = keyof typeof ONLINE_SIDES

interface BadgeProps {
  size: BadgeSize
  className?: string
}

const GLOSS = [
  'radial-gradient(circle at 50% 15%, rgb(255 255 255 / 5%), transparent 60%)',
  'radial-gradient(circle at 50% 85%, rgb(255 255 255 / 18%), transparent 55%)',
  'radial-gradient(circle at 50% 50%, rgb(255 255 255 / 8%), transparent 70%)',
].join(', ')

export const AvatarOnlineIndicator = ({ size, status, className }: BadgeProps & { status: string }) => (
  <span
    data-status={status}
    className={cn(
      'absolute right-0 bottom-0 overflow-hidden rounded-full ring-[1.5px] ring-canvas',
      status === 'online' ? 'bg-online' : 'bg-[#d4d4d4]',
      className,
    )}
    style={{ width: ONLINE_SIDES[size], height: ONLINE_SIDES[size], backgroundImage: GLOSS }}
  >
    <span className="absolute top-[10%] left-1/5 h-1/5 w-3/5 rounded-full bg-linear-to-b from-white to-transparent opacity-40" />
  </span>
)

/** Eight lobes around the middle of a grid of 10 units. */
const LOBES = Array.from({ length: 8 }, (_, lobe) => (lobe * Math.PI) / 4)

export const VerifiedTick = ({ size, className }: BadgeProps) => (
  <svg
    viewBox="0 0 10 10"
    width={SEAL_SIDES[size]}
    height={SEAL_SIDES[size]}
    className={cn('absolute right-0 bottom-0 z-10', size === 'xs' && '-right-px -bottom-px', className)}
  >
    <g fill="#3b82f6">
      <circle cx="5" cy="5" r="3.9" />
      {LOBES.map(angle => (
        <circle key={angle} cx={5 + 3.4 * Math.cos(angle)} cy={5 + 3.4 * Math.sin(angle)} r="1.5" />
      ))}
    </g>
    <path d="M3.2 5.1 4.5 6.4 6.9 3.8" fill="none" stroke="#fff" strokeWidth="1" strokeLinecap="round" />
  </svg>
)

export const AvatarCount = ({ count, className }: { count: number | string; className?: string }) => (
  <span className={cn('absolute right-0 bottom-0 p-px', className)}>
    <span className="grid size-3.5 place-items-center rounded-full bg-danger text-[10px] leading-[13px] font-bold text-white">
      {count}
    </span>
  </span>
)
