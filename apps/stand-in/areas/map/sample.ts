import { feedEvents } from '@zenqo/local-db/schema/tables/home/feed-events.ts'
import { linkedinProfileChanges } from '@zenqo/local-db/schema/tables/people/linkedin-profile-changes.ts'
import { rowsOf } from '../../sample/table-rows.ts'
import { knownLocationOf, labelOf } from '../../sample/world/homes.ts'
import { isConnection } from '../../sample/world/linkedin-identity.ts'
import { asText, DAY_MS } from '../../sample/world/moments.ts'
import type { Person } from '../../sample/world/people.ts'
import { type Place, placeOf, places } from '../../sample/world/places.ts'
import { createRandom, type Random } from '../../sample/world/random.ts'
import { defineSample } from '../../sample/world/world.ts'

const RANDOM_MOVES = 34

interface SampleMove {
  person: Person
  from: Place
  to: Place
  daysAgo: number
  /** The change was noticed then, but nobody knows when the move was. */
  isUndated?: boolean
}

/** Mostly within a continent, as people do. */
function originFor(random: Random, home: Place): Place {
  const elsewhere = places.filter(({ country }) => country !== home.country)
  const close = elsewhere.filter(
    ({ longitude, latitude }) => Math.hypot(longitude - home.longitude, latitude - home.latitude) < 25,
  )
  return random.pick(close.length > 0 && random.chance(0.7) ? close : elsewhere)
}

function sampleMoves(random: Random, people: readonly Person[]): SampleMove[] {
  const left = random.some(people, people.length)
  function moveTo(city: string, from: string, daysAgo: number): SampleMove[] {
    const index = left.findIndex(({ place }) => place.city === city)
    return left
      .splice(index, index < 0 ? 0 : 1)
      .map(person => ({ person, from: placeOf(from), to: person.place, daysAgo }))
  }
  const sharedRoute = [...moveTo('London', 'Berlin', 2), ...moveTo('London', 'Berlin', 11)]
  const acrossAntimeridian = moveTo('San Francisco', 'Tokyo', 5)
  const doubleMove = moveTo('Zurich', 'Lisbon', 9).flatMap(latest => [
    latest,
    { person: latest.person, from: placeOf('Dublin'), to: latest.from, daysAgo: 26 },
  ])
  const others = left.slice(0, RANDOM_MOVES).map((person, index) => ({
    person,
    from: originFor(random, person.place),
    to: person.place,
    daysAgo: 0.4 + (index / RANDOM_MOVES) ** 1.2 * 89,
    isUndated: index === RANDOM_MOVES - 1,
  }))
  return [...sharedRoute, ...acrossAntimeridian, ...doubleMove, ...others]
}

/** The moves of the past 90 days, each as a change of profile and as its event in the feed. */
export default defineSample(function* ({ seed, owner, now, close }) {
  const random = createRandom(`${seed} moves`)
  const movers = close.filter(person => isConnection(person) && knownLocationOf(person)?.city)
  const moves = sampleMoves(random, movers).map(move => ({
    ...move,
    at: asText(now - Math.round(move.daysAgo * DAY_MS)),
  }))
  yield rowsOf(
    linkedinProfileChanges,
    moves.map(({ person, from, to, at, isUndated = false }) => ({
      id: random.uuid(),
      contact_id: person.id,
      workspace_id: owner.workspaceId,
      change_type: 'location_change',
      old_value: labelOf(from),
      new_value: labelOf(to),
      metadata: { isUndated },
      detected_at: at,
      is_processed: true,
    })),
  )
  yield rowsOf(
    feedEvents,
    moves.map(({ person, from, to, at }, index) => ({
      id: random.uuid(),
      user_id: owner.userId,
      workspace_id: owner.workspaceId,
      source_id: `sample-move-${index}`,
      event_type: 'location_change',
      title: `${person.name} moved to ${to.city}`,
      contact_id: person.id,
      event_data: {
        contactName: person.name,
        previousLocation: labelOf(from),
        newLocation: labelOf(to),
        detectedAt: at,
        occurrenceId: `sample-move-${index}`,
      },
      is_read: true,
      created_at: at,
      updated_at: at,
    })),
  )
})
