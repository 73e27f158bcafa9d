import type { Move } from '@zenqo/contracts/map-moves.ts'
import { NEARBY_RADIUS_KM } from '../../nearby-radius.ts'
import { countryOnly, type MapPoint } from '../data/map-point.ts'
import { distanceKm } from '../geometry/great-circle.ts'
import type { LatLng } from '../geometry/projection.ts'
import type { Lens } from './lens.ts'

// What each lens shows of the contacts and their moves.

/** Contact id to the ids of its groups. */
export type Membership = ReadonlyMap<string, ReadonlySet<string>>

export const passesGroup = (contactId: string, listId: string | null, membership: Membership) =>
  listId === null || membership.get(contactId)?.has(listId) === true

export const isNear = (contact: MapPoint, near: LatLng | null) => !near || distanceKm(contact, near) <= NEARBY_RADIUS_KM

/** Group id to the number of its members who are on the map. */
export function countByList(membership: Membership, byId: ReadonlyMap<string, MapPoint>): Map<string, number> {
  const counts = new Map<string, number>()
  for (const [contactId, listIds] of membership) {
    if (byId.has(contactId)) for (const id of listIds) counts.set(id, (counts.get(id) ?? 0) + 1)
  }
  return counts
}

export const clusterPoints = (lens: Lens, contacts: readonly MapPoint[]) =>
  lens === 'heat' ? contacts.filter(contact => !countryOnly(contact)) : contacts

/** Each mover's newest move, from a list that is sorted newest first. */
export const newestMoves = (moves: readonly Move[]): ReadonlyMap<string, Move> =>
  new Map(moves.toReversed().map(move => [move.contactId, move]))

export const arrivalLocationName = (contact: MapPoint, move: Move) =>
  [contact.locationName, contact.locationCountry, move.toLabel, move.label].find(name => name?.trim()) ?? null

/** One point for each mover, however often they moved. */
export const arrivalPoints = (movesById: ReadonlyMap<string, Move>, byId: ReadonlyMap<string, MapPoint>): MapPoint[] =>
  [...movesById].flatMap(([id, move]) => {
    const contact = byId.get(id)
    return contact ? { ...contact, locationName: arrivalLocationName(contact, move) } : []
  })
