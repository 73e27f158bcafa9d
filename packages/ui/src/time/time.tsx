import { useMemo, type ReactNode } from 'react'
import { formatRelativeLong, formatRelativeShort } from './ages.ts'
import { useLiveNowMs } from './live-now.ts'
import { formatAbsolute, formatMessageTime, formatTimeline, formatTooltip } from './moments.ts'
import { parseDbTimestamp } from './parse-db-timestamp.ts'
import { useTimezone } from './timezone-provider.tsx'

interface TimeProps {
  iso: string | number | Date | null | undefined
  /** "relative" (5m) and "relativeLong" (5 minutes ago) grow old by themselves. Default: day and hour. */
  mode?: 'relative' | 'relativeLong' | 'timeline' | 'message' | 'date' | 'dateLong' | 'messageLong'
  /** Default: the user's zone. */
  tz?: string
  /** Default: "auto", the whole moment. */
  tooltip?: 'auto' | 'off'
  /** Shown when there is no moment that can be read. Default: nothing. */
  fallback?: ReactNode
  className?: string
  /** What ages are measured from. Default: the time that passes. */
  nowMs?: number
}

export function Time({ iso, mode, tz, tooltip = 'auto', fallback = '', className, nowMs }: TimeProps) {
  const { timezone } = useTimezone()
  const liveMs = useLiveNowMs()
  const zone = tz ?? timezone
  const time = parseDbTimestamp(iso)?.getTime()
  const title = useMemo(
    () => (time !== undefined && tooltip === 'auto' ? formatTooltip(new Date(time), zone) : undefined),
    [time, tooltip, zone],
  )
  if (time === undefined) return fallback
  const date = new Date(time)
  return (
    <time dateTime={date.toISOString()} title={title} className={className}>
      {write(date, mode, zone, nowMs ?? liveMs)}
    </time>
  )
}

function write(date: Date, mode: TimeProps['mode'], zone: string, nowMs: number): string {
  switch (mode) {
    case 'relative':
      return formatRelativeShort(date, nowMs)
    case 'relativeLong':
      return formatRelativeLong(date, nowMs)
    case 'timeline':
      return formatTimeline(date, zone, new Date(nowMs))
    case 'message':
      return formatMessageTime(date, zone, new Date(nowMs))
    default:
      return formatAbsolute(date, zone, mode)
  }
}
