/*
 * Picks the position at which the map opens and keeps the last one for each member in page
 * storage. openingCamera goes through its sources in a fixed order: a link, the stored camera, the
 * member's own location, the densest group of contacts and at last the world. What comes out of
 * storage is checked against the schema first, and a camera is clamped both when it is written and
 * when it is read.
 */
import { pageStorage, readText, writeText } from '@zenqo/ui/appearance/page-storage.ts'
import { z } from 'zod'
import { clamp, type LatLng, MAP_MAX_ZOOM, MAX_ZOOM } from '../geometry/projection.ts'
import { cached } from '../tiles/cached.ts'

const OPEN_ZOOM = 4
const WORLD_CAMERA: Camera = { latitude: 20, longitude: 0, zoom: 2 }
const CELL_DEGREES = 8

const cameraSchema = z.object({
  latitude: z.number().min(-85).max(85),
  longitude: z.number().min(-180).max(180),
  zoom: z.number().min(0).max(MAX_ZOOM),
})
export type Camera = z.infer<typeof cameraSchema>

export const isCamera = (value: unknown): value is Camera => cameraSchema.safeParse(value).success

/**
 * The schema lets a zoom up to MAX_ZOOM pass; this lowers it to MAP_MAX_ZOOM, so a valid but
 * deeper camera is adjusted instead of rejected.
 */
export const clampCamera = ({ latitude, longitude, zoom }: Camera): Camera => ({
  latitude,
  longitude,
  zoom: clamp(zoom, 0, MAP_MAX_ZOOM),
})

const storageKey = (memberKey: string) => `zenqo:map-camera:${memberKey}`

export function readStoredCamera(memberKey: string | null, storage = pageStorage()): Camera | null {
  try {
    // Without a member key, or without an entry, the value is null and fails isCamera. Text that
    // isn't JSON throws and ends in the catch.
    const stored: unknown = memberKey && JSON.parse(readText(storage, storageKey(memberKey)) ?? 'null')
    return isCamera(stored) ? clampCamera(stored) : null
  } catch {
    return null
  }
}

export function writeStoredCamera(memberKey: string | null, camera: Camera, storage = pageStorage()) {
  if (memberKey) writeText(storage, storageKey(memberKey), JSON.stringify(clampCamera(camera)))
}

/** The mean position within the grid cell that holds most points; the earlier cell on a tie. */
export function computeNetworkCenter(points: readonly LatLng[]): LatLng | null {
  const cells = new Map<string, { count: number; latitudes: number; longitudes: number }>()
  for (const { latitude, longitude } of points) {
    // Floor keeps cells equally wide on both sides of zero: latitudes 50 and 52 fall in row 6, -30
    // in row -4.
    const key = `${Math.floor(latitude / CELL_DEGREES)},${Math.floor(longitude / CELL_DEGREES)}`
    const cell = cached(cells, key, () => ({ count: 0, latitudes: 0, longitudes: 0 }))
    cell.count++
    cell.latitudes += latitude
    cell.longitudes += longitude
  }
  // The tie goes to the earlier cell because a Map keeps insertion order and the sort is stable.
  const [densest] = [...cells.values()].sort((a, b) => b.count - a.count)
  return densest ? { latitude: densest.latitudes / densest.count, longitude: densest.longitudes / densest.count } : null
}

export interface OpeningInputs {
  linked: Camera | null
  remembered: Camera | null
  self: LatLng | null
  isSelfPending: boolean
  contacts: readonly LatLng[]
  isLoading: boolean
}

/** Null while it is too early to say. */
export function openingCamera({
  linked,
  remembered,
  self,
  isSelfPending,
  contacts,
  isLoading,
}: OpeningInputs): Camera | null {
  const chosen = linked ?? remembered
  if (chosen) return clampCamera(chosen)
  // Contacts must not decide while the own location may still arrive, or the map would open in the
  // wrong place.
  if (!self && isSelfPending) return null
  const center = self ?? computeNetworkCenter(contacts)
  if (center) return { ...center, zoom: OPEN_ZOOM }
  return isLoading ? null : WORLD_CAMERA
}
