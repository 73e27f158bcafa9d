/*
 * Joins the contacts with their groups and moves and derives what the map shows. The contacts go
 * through the group and near filters, the moves through the period and group filters, and the lens
 * decides which of the two results is clustered. Each step is memoized on its own inputs, so a
 * change recomputes just the steps that depend on it.
 */
import { useMemo } from 'react'
import type { MapPoint } from '../data/map-point.ts'
import { useMapContactLists } from '../data/use-map-contact-lists.ts'
import { useMapMoves } from '../data/use-map-moves.ts'
import { buildMovePairs } from '../moves/move-pairs.ts'
import { movesInPeriod } from '../moves/moves.ts'
import type { LensData } from '../scene/scene.ts'
import { buildClusterIndexSet } from '../tiles/clusters.ts'
import { arrivalPoints, clusterPoints, countByList, isNear, newestMoves, passesGroup } from './lens-data.ts'
import type { MapViewState } from './view-state.ts'

export type MapModel = ReturnType<typeof useMapModel>

const indexById = (points: readonly MapPoint[]) => new Map(points.map(point => [point.id, point]))

/** Everything that the map derives from the contacts, their groups and their moves. `now` is the mount time. */
export function useMapModel(contacts: readonly MapPoint[], view: MapViewState, now: number) {
  const { lens, selectedListId, near, period } = view
  const { lists, membership } = useMapContactLists()
  const moves = useMapMoves()
  const byId = useMemo(() => indexById(contacts), [contacts])
  const listCounts = useMemo(() => countByList(membership, byId), [membership, byId])

  // A group that was deleted filters nothing.
  const group = lists.find(({ id }) => id === selectedListId)
  const listId = group?.id ?? null
  const filtered = useMemo(
    () => contacts.filter(contact => passesGroup(contact.id, listId, membership) && isNear(contact, near)),
    [contacts, listId, membership, near],
  )
  // A move counts only if its contact is on the map and passes the group. The filter keeps the
  // order of the list, which newestMoves needs to be newest first.
  const periodMoves = useMemo(
    () =>
      movesInPeriod(moves.moves, period, now).filter(
        ({ contactId }) => byId.has(contactId) && passesGroup(contactId, listId, membership),
      ),
    [moves.moves, period, now, byId, listId, membership],
  )
  const movesById = useMemo(() => newestMoves(periodMoves), [periodMoves])
  const pairs = useMemo(() => buildMovePairs(periodMoves), [periodMoves])

  // Apart from the rest, so that the arrival of the moves doesn't index all contacts again.
  const arrivals = useMemo(() => (lens === 'moved' ? arrivalPoints(movesById, byId) : null), [lens, movesById, byId])
  // Arrivals are null unless the lens is 'moved', so the other lenses cluster the filtered
  // contacts. With arrivals, byId is built from them too, because their locationName can differ
  // from that of the contact in the general index.
  const lensData = useMemo((): LensData => {
    const points = arrivals ?? clusterPoints(lens, filtered)
    return {
      lens,
      clusters: { set: buildClusterIndexSet(points), byId: arrivals ? indexById(arrivals) : byId },
    }
  }, [lens, arrivals, filtered, byId])

  const groupName = group?.name ?? null
  return {
    lens,
    period,
    now,
    lists,
    listCounts,
    groupName,
    byId,
    filtered,
    moves,
    periodMoves,
    movesById,
    pairs,
    lensData,
  }
}
