import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { pageStorage, readText, writeText } from '@zenqo/ui/appearance/page-storage.ts'
import { z } from 'zod'
import type { Origin } from './origin.ts'

const COUNT_STORE = 'zenqo:nearby-count:'
const countSchema = z.object({ latitude: z.number(), longitude: z.number(), count: z.int().nonnegative() })

/** How many people were around this place when they were last counted on this device. */
export function lastCount(scopeKey: string, { latitude, longitude }: Origin): number | null {
  const stored = parseJsonAs(countSchema, readText(pageStorage(), COUNT_STORE + scopeKey))
  return stored?.latitude === latitude && stored.longitude === longitude ? stored.count : null
}

export function rememberCount(scopeKey: string, { latitude, longitude }: Origin, count: number): void {
  if (lastCount(scopeKey, { latitude, longitude }) === count) return
  writeText(pageStorage(), COUNT_STORE + scopeKey, JSON.stringify({ latitude, longitude, count }))
}
