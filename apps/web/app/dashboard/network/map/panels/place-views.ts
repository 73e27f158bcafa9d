/*
 * Builds what the rail shows for the map: the people of a tile, the arrivals and departures of a
 * tile, or the full list of moves. Rows carry a moveId where they stand for a move, and moveIdsOf
 * reads those ids back from a view to tell which lines to single out. The source and placeKey set
 * here are what later tells the kinds of view apart, so they have to stay in step with isMovedList
 * and moveIdsOf.
 */
import type { Move } from '@zenqo/contracts/map-moves.ts'
import type { ContextPanelView, PlaceRow, PlaceRows, PlaceView } from '../../../rail/views.ts'
import type { MapPoint } from '../data/map-point.ts'
import { listRows } from '../../place/list-rows.ts'
import { agoLabel, arrivalCityOf, cityOf, movedAtMs, moveSentence, originOf } from '../moves/moves.ts'
import type { TileSpot } from '../scene/scene.ts'
import { peopleCount, placeSubline } from '../tiles/copy.ts'
import type { MapModel } from '../view/use-map-model.ts'

export const MOVED_PLACE_KEY = 'moved:all'

type OnRowHover = NonNullable<PlaceView['onRowHover']>
type MovesModel = Pick<MapModel, 'byId' | 'periodMoves' | 'period' | 'now'>

/**
 * Null and blank parts are left out, so no separator is left dangling: a null company with Oslo
 * and Norway gives "Oslo, Norway".
 */
const joinKnown = (parts: (string | null)[], separator: string) => parts.filter(part => part?.trim()).join(separator)

/**
 * A line about a move takes the place of the job title and drops the subtitle. The key gets a
 * prefix when there is a moveId, which keeps it apart from the plain contact key.
 */
export function contactRow(contact: MapPoint, line?: string, moveId?: string): PlaceRow {
  const { id, fullName, photoUrl, currentTitle, currentCompanyName, locationCity, locationCountry } = contact
  const facts = joinKnown([currentCompanyName, joinKnown([locationCity, locationCountry], ', ')], ' · ')
  return {
    key: moveId ? `move:${moveId}` : id,
    contactId: id,
    name: fullName,
    photoUrl,
    title: line ?? currentTitle,
    subtitle: line ? null : facts || null,
    ...(moveId && { moveId }),
  }
}

/** A contact who moved twice has two rows; the second key gets a suffix. */
function moveRows(moves: readonly Move[], byId: MapModel['byId'], lineOf: (move: Move) => string): PlaceRow[] {
  const seen = new Map<string, number>()
  return moves.flatMap(move => {
    const contact = byId.get(move.contactId)
    // A move whose contact isn't in byId gets no row, so counts taken from the rows can be lower
    // than the number of moves.
    if (!contact) return []
    const row = contactRow(contact, lineOf(move), contact.id)
    // Three moves by ana give the keys move:ana, move:ana:1 and move:ana:2. The count is kept
    // under the key without its suffix.
    const repeats = seen.get(row.key) ?? 0
    seen.set(row.key, repeats + 1)
    return repeats === 0 ? row : { ...row, key: `${row.key}:${repeats}` }
  })
}

export function peoplePlaceView({ tile }: TileSpot, { groupName }: Pick<MapModel, 'groupName'>): PlaceView {
  const rows: PlaceRows = {
    length: tile.count,
    // Rows are built on request, so a tile with many members doesn't need a row for each of them
    // up front.
    at(index) {
      const contact = tile.memberAt(index)
      return contact && contactRow(contact)
    },
  }
  return {
    type: 'place',
    placeKey: tile.key,
    title: tile.title,
    subline: placeSubline(tile.count, groupName),
    sections: [{ heading: null, rows }],
    source: 'map-place',
    closable: true,
  }
}

export function movedPlaceView(
  { tile, holdsOrigin }: TileSpot,
  model: MovesModel & Pick<MapModel, 'movesById'>,
  onRowHover: OnRowHover,
): PlaceView {
  const { byId, movesById, periodMoves, period, now } = model
  const age = (move: Move) => agoLabel(movedAtMs(move), now)
  const memberIds = Array.from({ length: tile.count }, (_, index) => tile.memberAt(index)!.id)
  // movesById holds one move per contact, so a member arrives once however often they moved.
  const arrivals = memberIds.flatMap(id => movesById.get(id) ?? [])
  // Somebody who left a spot of this tile but is still among its members moved within it, and is
  // left out of the departures.
  const departures = periodMoves.filter(move => holdsOrigin(originOf(move)) && !memberIds.includes(move.contactId))
  const here = moveRows(arrivals, byId, move => `from ${cityOf(move.fromLabel)} · ${age(move)}`)
  const away = moveRows(departures, byId, move => `to ${arrivalCityOf(move)} · ${age(move)}`)
  return {
    type: 'place',
    placeKey: tile.key,
    title: tile.title,
    subline: `${here.length} arrived, ${away.length} left · last ${period} days`,
    sections: [
      { heading: 'Moved here', rows: here },
      ...(away.length > 0 ? [{ heading: 'Moved away', rows: away }] : []),
    ],
    source: 'map-moved',
    closable: true,
    onRowHover,
  }
}

/** Every move of the period. */
export function movedListView(model: MovesModel & Pick<MapModel, 'moves'>, onRowHover: OnRowHover): PlaceView {
  const { byId, periodMoves, period, now, moves } = model
  const rows = moveRows(periodMoves, byId, move => moveSentence(move, now))
  // Keyed by the status of the moves: a failed load offers a retry, and an empty result is
  // reported only once the moves are ready.
  const notices = {
    loading: undefined,
    error: { text: "Couldn't load moves.", actionLabel: 'Try again', onAction: moves.retry },
    ready: rows.length === 0 ? { text: `Nobody moved in the last ${period} days.` } : undefined,
  }
  return {
    type: 'place',
    placeKey: MOVED_PLACE_KEY,
    title: 'Moved',
    subline: `${peopleCount(new Set(rows.map(({ contactId }) => contactId)).size)} · last ${period} days · newest first`,
    sections: [{ heading: null, rows }],
    source: 'map-moved',
    closable: true,
    notice: notices[moves.status],
    onRowHover,
  }
}

export const isMovedList = (view: ContextPanelView | null) =>
  view?.type === 'place' && view.placeKey === MOVED_PLACE_KEY

/** The moves whose lines a view singles out. */
export function moveIdsOf(view: ContextPanelView | null, movesById: MapModel['movesById']): string[] {
  // A profile singles out its person's line only if that person has a move in movesById.
  if (view?.type === 'profile') return view.contactId && movesById.has(view.contactId) ? [view.contactId] : []
  // The full list is left out because picking every move would dim nothing and put the lower cap
  // for picked lines on the map.
  if (view?.type !== 'place' || view.source !== 'map-moved' || isMovedList(view)) return []
  return view.sections.flatMap(({ rows }) => listRows(rows).flatMap(({ moveId }) => moveId ?? []))
}
