import { niceTicks } from './nice-ticks.ts'

/** The room around the plot, in the chart's own units. */
export const LEFT = 40
export const RIGHT_GAP = 48
export const TOP = 10
export const BOTTOM = 24

/** What a month's label takes, with the space beside it. */
const MONTH_WIDTH = 36

export const DAY_MS = 86_400_000
export const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'] as const

export interface ChartPoint {
  /** A text that begins with a date such as "2026-03-05". What follows the date is ignored. */
  readonly on: string
  readonly value: number
}

/** A point with its place in the drawing. */
export interface PlottedPoint {
  readonly time: number
  readonly value: number
  readonly x: number
  readonly y: number
}

interface ChartFrame {
  readonly points: readonly PlottedPoint[]
  readonly ticks: readonly { readonly value: number; readonly y: number }[]
  /** The first day of each month within the chart, as far as the labels have room. */
  readonly months: readonly { readonly label: string; readonly x: number }[]
  readonly right: number
  readonly bottom: number
}

/** Where everything in a chart stands; none without a readable point. */
export function chartFrame(
  points: readonly ChartPoint[],
  width: number,
  height: number,
  domainDays = 0,
): ChartFrame | null {
  const series = points
    .map(({ on, value }) => ({ time: dayTime(on), value }))
    .filter(({ time, value }) => Number.isFinite(time) && Number.isFinite(value))
    .sort((a, b) => a.time - b.time)
  const [first, last] = [series[0], series.at(-1)]
  if (!first || !last) return null

  const [right, bottom] = [width - RIGHT_GAP, height - BOTTOM]
  const [start, end] = [Math.min(first.time, last.time - domainDays * DAY_MS), last.time]
  const values = series.map(point => point.value)
  const ticks = niceTicks(Math.min(...values), Math.max(...values))
  const [low, high] = [ticks[0]!, ticks.at(-1)!]

  const x = (time: number) => (end === start ? right : LEFT + ((time - start) / (end - start)) * (right - LEFT))
  const y = (value: number) => (high === low ? bottom : bottom - ((value - low) / (high - low)) * (bottom - TOP))
  return {
    points: series.map(point => ({ ...point, x: x(point.time), y: y(point.value) })),
    ticks: ticks.map(value => ({ value, y: y(value) })),
    months: thinned(monthStarts(start, end).map(time => ({ label: dayLabel(time), x: x(time) }))),
    right,
    bottom,
  }
}

/** The midnight in UTC of a text's date; not a number when there is none. */
export const dayTime = (on: string): number => Date.parse(`${on.slice(0, 10)}T00:00:00Z`)

export function dayLabel(time: number): string {
  const date = new Date(time)
  return `${date.getUTCDate()} ${MONTHS[date.getUTCMonth()]}`
}

/** The number as English writes it: 12,345. */
export const number = (value: number): string => value.toLocaleString('en-US')

function monthStarts(start: number, end: number): number[] {
  const from = new Date(start)
  const starts: number[] = []
  for (let month = from.getUTCMonth() + 1; ; month++) {
    const time = Date.UTC(from.getUTCFullYear(), month, 1)
    if (time > end) return starts
    starts.push(time)
  }
}

/** Every label, or every second, third and so on where they would run into each other. */
function thinned<Label extends { readonly x: number }>(labels: readonly Label[]): readonly Label[] {
  const room = (labels.at(-1)?.x ?? 0) - (labels[0]?.x ?? 0)
  const step = Math.ceil((MONTH_WIDTH * (labels.length - 1)) / room) || 1
  return labels.filter((_, index) => index % step === 0)
}
