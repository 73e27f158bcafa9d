import { TZDate } from '@date-fns/tz'
import { addDays, addHours, nextMonday } from 'date-fns'
import { atHour } from '../../times/quick-times.ts'

/** The times to which a wake can be moved, by the clock of the zone. */
export function moveTargets(now: Date, zone: string) {
  const today = new TZDate(now, zone)
  return [
    { key: 'hour', label: 'In 1 hour', at: addHours(now, 1) },
    { key: 'tomorrow', label: 'Tomorrow 9:00', at: atHour(addDays(today, 1), 9) },
    { key: 'monday', label: 'Monday 9:00', at: atHour(nextMonday(today), 9) },
  ]
}
