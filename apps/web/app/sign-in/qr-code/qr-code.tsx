import { ZENQO_MARK } from '@zenqo/ui/icons/mark.tsx'
import { useMemo } from 'react'
import { qrLayout } from './qr-layout.ts'

const INK = '#1d1d1f'

/** Text that a phone's camera can read, drawn in round dots. It needs a white ground, and a name around it. */
export function QrCode({ data }: { data: string }) {
  const { width, dots, finders, mark } = useMemo(() => qrLayout(data), [data])
  return (
    <svg viewBox={`0 0 ${width} ${width}`} fill={INK} aria-hidden="true" className="size-full">
      {dots.map(({ cx, cy }) => (
        <circle key={`${cx} ${cy}`} cx={cx} cy={cy} r={0.42} />
      ))}
      {finders.map(({ x, y }) => (
        <g key={`${x} ${y}`}>
          <rect x={x + 1.5} y={y + 1.5} width={6} height={6} rx={1.9} fill="none" stroke={INK} strokeWidth={1} />
          <rect x={x + 3} y={y + 3} width={3} height={3} rx={0.9} />
        </g>
      ))}
      <svg {...mark} viewBox={ZENQO_MARK.viewBox}>
        {ZENQO_MARK.paths.map(path => (
          <path key={path} d={path} />
        ))}
      </svg>
    </svg>
  )
}
