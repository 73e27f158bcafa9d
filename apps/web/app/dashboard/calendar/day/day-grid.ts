import { getHourInTz, getMinuteInTz, isSameDayInTz } from '@zenqo/ui/time/zones.ts'

export const HOUR_PX = 56
const DEFAULT_START = 8
const DEFAULT_END = 20
const MIN_DURATION_MINUTES = 15

export interface HourWindow {
  start: number
  end: number
}

interface Span {
  startTime: Date
  endTime: Date
}

/** The hours that the grid shows for these timed events. */
export function computeWindow(events: readonly Span[], timeZone: string): HourWindow {
  if (events.length === 0) return { start: DEFAULT_START, end: DEFAULT_END }
  const startHours = events.map(({ startTime }) => getHourInTz(startTime, timeZone))
  const endHours = events.map(({ startTime, endTime }) =>
    isSameDayInTz(startTime, endTime, timeZone) ? getHourInTz(endTime, timeZone) + 1 : 24,
  )
  return { start: Math.max(0, Math.min(DEFAULT_START, ...startHours) - 1), end: Math.max(DEFAULT_END, ...endHours) }
}

export const formatHour = (hour: number): string => `${hour % 12 || 12} ${hour < 12 ? 'AM' : 'PM'}`

/** How far below the grid's top a clock time lies, in pixels. */
export const offsetOf = (time: Date, { start }: HourWindow, timeZone: string): number =>
  (getHourInTz(time, timeZone) + getMinuteInTz(time, timeZone) / 60 - start) * HOUR_PX

/** A chip stands at its start's clock time, and is clipped at the grid's end. */
export function chipBox({ startTime, endTime }: Span, window: HourWindow, timeZone: string) {
  const top = offsetOf(startTime, window, timeZone)
  const minutes = Math.max(MIN_DURATION_MINUTES, (endTime.getTime() - startTime.getTime()) / 60_000)
  return { top, height: Math.min((minutes / 60) * HOUR_PX, (window.end - window.start) * HOUR_PX - top) }
}
