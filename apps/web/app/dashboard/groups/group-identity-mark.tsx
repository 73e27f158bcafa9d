/**
 * Draws the seal that marks a kind of group or person. The variants share one outline and one
 * check in a 24 by 24 box, so they line up at any size: an outline for "Intro", a filled seal for
 * Nurture and Contact, and blurred colours cut to the seal's shape for Top 20. Each has an
 * accessible name.
 */
export type GroupIdentityKind = 'top_20' | 'nurture' | 'contact' | 'intro'

const SEAL =
  'M10.6 2.8a2 2 0 0 1 2.8 0l.9.9a2 2 0 0 0 1.4.6H17a2.7 2.7 0 0 1 2.7 2.7v1.3a2 2 0 0 0 .6 1.4l.9.9a2 2 0 0 1 0 2.8l-.9.9a2 2 0 0 0-.6 1.4V17a2.7 2.7 0 0 1-2.7 2.7h-1.3a2 2 0 0 0-1.4.6l-.9.9a2 2 0 0 1-2.8 0l-.9-.9a2 2 0 0 0-1.4-.6H7A2.7 2.7 0 0 1 4.3 17v-1.3a2 2 0 0 0-.6-1.4l-.9-.9a2 2 0 0 1 0-2.8l.9-.9a2 2 0 0 0 .6-1.4V7A2.7 2.7 0 0 1 7 4.3h1.3a2 2 0 0 0 1.4-.6z'
const CHECK = 'M9 12l2 2 4.5-4.5'
const STROKES = { viewBox: '0 0 24 24', fill: 'none', strokeLinecap: 'round', strokeLinejoin: 'round' } as const

/**
 * The namespace is required because a data URL is parsed as a document of its own. A mask goes by
 * opacity, so the default fill will do.
 */
const SEAL_SVG = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><path d="${SEAL}"/></svg>`
/**
 * Without the encoding, the double quotes inside the SVG would end the quoted `url()` early.
 */
const SEAL_MASK = `url("data:image/svg+xml,${encodeURIComponent(SEAL_SVG)}") center / contain no-repeat`
const NEAR_BLACK = '#08000e'
/**
 * `place` is a background position and size, and `stop` is how far the colour stays solid before
 * it fades out. The colour is also the React key, so it must be unique.
 */
const COLOR_FIELDS = [
  { color: '#ff2d9b', place: '4% 50% / 70% 94%', stop: '62%', opacity: 1 },
  { color: '#22d3ee', place: '96% 50% / 70% 94%', stop: '62%', opacity: 1 },
  { color: '#ff3b5c', place: '50% 50% / 30% 100%', stop: '54%', opacity: 1 },
  { color: '#2ee6b0', place: '78% 18% / 40% 54%', stop: '58%', opacity: 0.9 },
]

/** The seal of the Top 20 and Nurture groups, and of people in neither. An unknown kind shows as "intro". */
export function GroupIdentityMark({ kind, size = 24 }: { kind: GroupIdentityKind | (string & {}); size?: number }) {
  if (kind === 'top_20') return <Top20Mark size={size} />
  const image = { ...STROKES, role: 'img', width: size, height: size }
  // Catches "intro" and every unknown kind, "ordinary" included.
  if (kind !== 'nurture' && kind !== 'contact') {
    return (
      <svg {...image} aria-label="Intro" className="shrink-0 text-ink-3" stroke="currentColor" strokeWidth={1.7}>
        <path d={SEAL} />
        <path d={CHECK} />
      </svg>
    )
  }
  const [label, color] = kind === 'nurture' ? ['Nurture', 'var(--brand)'] : ['Contact', 'var(--ink-3)']
  return (
    <svg {...image} aria-label={label} className="shrink-0">
      <path d={SEAL} fill={color} />
      <path d={CHECK} stroke="var(--surface-0)" strokeWidth={2.4} />
    </svg>
  )
}

/**
 * The fields reach 40% past the box, so their blurred outer edges fall outside the mask, and
 * `screen` brightens them where they overlap. The blur grows with the size: 24 gives 24 / 7 *
 * 0.55, about 1.9px, while sizes below 10.5 stay at 1.5 * 0.55, about 0.8px. The wrapper has the
 * label, so the check is hidden from screen readers.
 */
const Top20Mark = ({ size }: { size: number }) => (
  <span role="img" aria-label="Top 20" className="relative inline-block shrink-0" style={{ width: size, height: size }}>
    <span className="absolute inset-0 overflow-hidden" style={{ mask: SEAL_MASK, background: NEAR_BLACK }}>
      {COLOR_FIELDS.map(({ color, place, stop, opacity }) => (
        <span
          key={color}
          className="absolute -inset-[40%] mix-blend-screen"
          style={{
            background: `radial-gradient(closest-side, ${color} ${stop}, transparent) ${place} no-repeat`,
            filter: `blur(${Math.max(1.5, size / 7) * 0.55}px)`,
            opacity,
          }}
        />
      ))}
    </span>
    <svg {...STROKES} aria-hidden="true" className="absolute inset-0 size-full">
      <path d={CHECK} stroke={NEAR_BLACK} strokeWidth={2.4} />
    </svg>
  </span>
)
