import { loadingPolicies } from '../../schema/loading-policies.ts'
import type { Acquisition } from '../slices/acquisition.ts'

const DAY_MS = 86_400_000

/** What a screen needs of a table when it asks for nothing in particular; null when it has to name it. */
export function defaultAcquisition(table: string, now = Date.now()): Acquisition | null {
  const policy = loadingPolicies[table]
  switch (policy?.kind) {
    case 'directory':
    case 'configuration':
      return { kind: 'page' }
    case 'current':
      return { kind: 'current' }
    case 'window': {
      // Whole days, so that the slice stays the same until midnight.
      const today = Math.floor(now / DAY_MS)
      const dayAsText = (day: number) => new Date(day * DAY_MS).toISOString()
      return {
        kind: 'window',
        since: dayAsText(today - policy.pastDays),
        until: dayAsText(today + policy.futureDays),
      }
    }
    default:
      return null
  }
}
