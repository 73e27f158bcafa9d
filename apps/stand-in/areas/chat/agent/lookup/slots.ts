import type { SlotsResult } from '@zenqo/contracts/chat/tool-results.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { clockText, localMoment, momentText } from '../../../../sample/world/local-time.ts'
import { asText, DAY_MS, HOUR_MS, MINUTE_MS } from '../../../../sample/world/moments.ts'
import type { Asking } from '../turn.ts'
import { findEvents } from './work.ts'

export const SLOT_MS = 30 * MINUTE_MS
const DAYS_SEARCHED = 14
const START_HOURS = [10, 14, 16]

/** Every start that may be offered, from tomorrow on. */
const candidates = ({ now, timezone }: Asking, firstDay = 1) =>
  Array.from({ length: DAYS_SEARCHED + 1 - firstDay }, (_, index) => firstDay + index).flatMap(day =>
    START_HOURS.map(hour => localMoment(now, timezone, day, hour * HOUR_MS)),
  )

/** The starts of free half hours on weekdays, the earliest first. */
export async function findFreeStarts(asking: Asking): Promise<number[]> {
  const { now, timezone } = asking
  const isAhead = sql`NOT e.is_all_day AND e.end_time > ${asText(now)} AND e.start_time < ${asText(now + (DAYS_SEARCHED + 1) * DAY_MS)}`
  const { events } = await findEvents(asking, isAhead, 1000)
  return candidates(asking)
    .filter(start => !/^S(at|un)/.test(momentText(start, timezone)))
    .filter(
      start => !events.some(({ startsAt, endsAt }) => startsAt.getTime() < start + SLOT_MS && endsAt.getTime() > start),
    )
}

/** The start that a slot's booking phrase names, if it is still ahead. */
export const startOfPhrase = (asking: Asking, phrase: string) =>
  candidates(asking, 0).find(
    start => start > asking.now && momentText(start, asking.timezone).toLowerCase() === phrase.toLowerCase(),
  )

/** Names the zone, since the user may travel before they book. */
export const zonedText = (start: number, timezone: string) => `${momentText(start, timezone)} (${timezone})`

export function slotOf(start: number, timezone: string): SlotsResult['slots'][number] {
  const label = momentText(start, timezone)
  const timeLabel = `${label.replace(' at ', ', ')}–${clockText(start + SLOT_MS, timezone)}`
  return { id: asText(start), label, timeLabel, timezoneLabel: timezone, bookingPhrase: zonedText(start, timezone) }
}
