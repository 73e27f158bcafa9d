/*
 * Draws a dated series as an SVG that scales with its container. `chartFrame` turns the points
 * into coordinates, ticks and month labels in viewBox units, and the component draws them as they
 * come. Moving the pointer stores the index of the nearest point, and the next render adds a guide
 * line, a dot and a label for it. Leaving the chart clears that index.
 */
import { useState, type PointerEvent } from 'react'
import { cn } from '../styles/class-names.ts'
import { chartFrame, dayLabel, LEFT, number, TOP, type ChartPoint, type PlottedPoint } from './chart-frame.ts'

interface LineChartProps {
  /**
   * May come in any order: `chartFrame` sorts by date and drops points whose date or value it
   * can't read.
   */
  points: readonly ChartPoint[]
  /** The chart's accessible name. */
  label: string
  /** How many days the chart spans at least, however short the history. */
  domainDays?: number | undefined
  /** Default: 450. */
  width?: number | undefined
  /** Default: 190. */
  height?: number | undefined
  className?: string | undefined
}

/** A small dated line, with its values at both ends and under the pointer. */
export function LineChart({ points, label, domainDays, width = 450, height = 190, className }: LineChartProps) {
  // An index into the frame's sorted points, not into the `points` prop, whose order and length
  // may differ.
  const [active, setActive] = useState<number | null>(null)
  const frame = chartFrame(points, width, height, domainDays)
  // Without a readable point nothing is drawn. This also is what allows the `!` on the first and
  // last point below. The hook has to stay above this return, since React needs the same hooks in
  // each render.
  if (!frame) return null
  const { right, bottom } = frame
  const [first, last] = [frame.points[0]!, frame.points.at(-1)!]
  // When the series has become shorter since the last move, the index may lie past its end; the
  // result is then undefined and no marker is drawn.
  const pointed = active === null ? undefined : frame.points[active]

  const followPointer = (event: PointerEvent<SVGSVGElement>) => {
    // Screen pixels become viewBox units here. In a chart drawn 900 px wide with a `width` of 450,
    // a pointer 300 px from the left edge is at x = 150. A width of 0 would divide by zero.
    const drawn = event.currentTarget.getBoundingClientRect()
    if (drawn.width > 0) setActive(nearest(frame.points, ((event.clientX - drawn.left) / drawn.width) * width))
  }

  // SVG paints in order, so the dots and the pointer's marker lie over the line. The label of the
  // pointed value stays at least 40 units inside the plot's edges, between 80 and 362 at the
  // default width, to keep its centred text from running out. The first value is written only when
  // there are two points or more, as it would otherwise repeat the last.
  return (
    <svg
      role="img"
      aria-label={label}
      viewBox={`0 0 ${width} ${height}`}
      className={cn('h-auto w-full overflow-visible text-[11px] tabular-nums', className)}
      onPointerMove={followPointer}
      onPointerLeave={() => setActive(null)}
    >
      {frame.ticks.map(({ value, y }) => (
        <g key={value}>
          <line x1={LEFT} x2={right + 4} y1={y} y2={y} className="stroke-hairline" />
          <text x={32} y={y + 4} textAnchor="end" className="fill-ink-4">
            {number(value)}
          </text>
        </g>
      ))}
      {frame.months.map(({ label: month, x }) => (
        <text key={x} x={x} y={height - 6} textAnchor="middle" className="fill-ink-4">
          {month}
        </text>
      ))}
      <polyline
        points={frame.points.map(({ x, y }) => `${x.toFixed(1)},${y.toFixed(1)}`).join(' ')}
        className="fill-none stroke-ink-1 stroke-2"
        strokeLinejoin="round"
        strokeLinecap="round"
      />
      {frame.points.length > 1 && (
        <text
          x={first.x}
          y={Math.min(first.y + 16, bottom - 4)}
          textAnchor="middle"
          className="fill-ink-4 stroke-canvas stroke-3 [paint-order:stroke]"
        >
          {number(first.value)}
        </text>
      )}
      <PointDot point={last} />
      <text x={last.x + 8} y={last.y + 4} className="fill-ink-1 text-xs font-semibold">
        {number(last.value)}
      </text>
      {pointed && (
        <g aria-hidden="true" className="pointer-events-none">
          <line x1={pointed.x} x2={pointed.x} y1={TOP} y2={bottom} className="stroke-ink-5" />
          <PointDot point={pointed} />
          <text
            x={Math.min(Math.max(pointed.x, LEFT + 40), right - 40)}
            y={TOP - 2}
            textAnchor="middle"
            className="fill-ink-2 font-medium"
          >
            {`${number(pointed.value)} on ${dayLabel(pointed.time)}`}
          </text>
        </g>
      )}
    </svg>
  )
}

const PointDot = ({ point }: { point: PlottedPoint }) => (
  <circle cx={point.x} cy={point.y} r={3.5} className="fill-ink-1 stroke-canvas stroke-2" />
)

/** The place in the series of the point nearest to an x; the earlier one of two that are as near. */
function nearest(points: readonly PlottedPoint[], x: number): number {
  // With points at 40, 221 and 402, an x of 300 gives the distances 260, 79 and 102, so the result
  // is 1. The series must not be empty, or the result would be -1.
  const distances = points.map(point => Math.abs(point.x - x))
  return distances.indexOf(Math.min(...distances))
}
