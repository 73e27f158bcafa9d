import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { pageStorage, readText, writeText } from '@zenqo/ui/appearance/page-storage.ts'
import { z } from 'zod'

const ORIGIN_STORE = 'zenqo:nearby-origin:'

/** The user's own place, around which people count as nearby. */
export type Origin = z.infer<typeof originSchema>
const originSchema = z.object({ latitude: z.number(), longitude: z.number() })
const answerSchema = z.object({ location: originSchema.nullable().catch(null) })

export interface SelfRow {
  latitude: number | null
  longitude: number | null
  location_city: string | null
  location_name: string | null
}

/** A place without coordinates: its full name, and its city. */
export interface Place {
  name: string
  label: string
}

export const originFromSelf = (self: SelfRow | undefined): Origin | undefined => originSchema.safeParse(self).data

export function placeFromSelf(self: SelfRow | undefined): Place | null {
  const name = (self?.location_name ?? self?.location_city ?? '').trim()
  const label = [self?.location_city ?? '', ...name.split(',')].map(text => text.trim()).find(Boolean)
  return name && label ? { name, label } : null
}

const geocoded = new Map<string, Promise<Origin | null>>()

/** Has the server locate the user's place, once for each key. A failure is forgotten, so that the next call asks again. */
export function geocodeSelf(key: string): Promise<Origin | null> {
  if (!geocoded.has(key)) geocoded.set(key, locate(key))
  return geocoded.get(key)!
}

async function locate(key: string): Promise<Origin | null> {
  const stored = parseJsonAs(originSchema, readText(pageStorage(), ORIGIN_STORE + key))
  if (stored) return stored
  try {
    const { location } = await callServer('/api/map/self-location', { schema: answerSchema })
    if (location) writeText(pageStorage(), ORIGIN_STORE + key, JSON.stringify(location))
    return location
  } catch {
    geocoded.delete(key)
    return null
  }
}
