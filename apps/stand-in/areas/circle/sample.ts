/*
 * Fills the circle with ten people who between them cover each kind of relation, so that every
 * list on the page has an entry. Members are stored by handle, and the same handles go into the
 * table of public cards.
 */
import { publicCardHandles } from '@zenqo/local-db/schema/tables/accounts/public-cards.ts'
import { rowsOf } from '../../sample/table-rows.ts'
import { asText, DAY_MS } from '../../sample/world/moments.ts'
import { createRandom } from '../../sample/world/random.ts'
import { defineSample } from '../../sample/world/world.ts'
import { circleMembers, type Member } from './members.ts'

/** Each username is the lower-cased first name. The numbers run from +44 7700 900100. */
export default defineSample(function* ({ seed, now }) {
  const { uuid } = createRandom(`${seed} circle`)
  const daysAgo = (days: number) => new Date(now - days * DAY_MS).toISOString()
  // Two people accept at once: Oskar is also suggested, while Felix can only be reached by a
  // lookup.
  const people: Omit<Member, 'handle' | 'number'>[] = [
    { name: 'Amara Okafor', relation: { kind: 'incoming', id: uuid(), how: 'linkedin' } },
    { name: 'Jonas Berg', relation: { kind: 'incoming', id: uuid(), how: 'number' } },
    { name: 'Ines Carvalho', relation: { kind: 'accepted', id: uuid(), since: daysAgo(35) } },
    { name: 'Tomas Novak', relation: { kind: 'accepted', id: uuid(), since: daysAgo(12) } },
    { name: 'Leila Haddad', relation: { kind: 'requested', id: uuid(), since: daysAgo(1), hidesName: true } },
    { name: 'Priya Raman', relation: { kind: 'none' }, isSuggested: true },
    { name: 'Oskar Lind', relation: { kind: 'none' }, isSuggested: true, acceptsAtOnce: true },
    { name: 'Victor Crane', relation: { kind: 'blocked', id: uuid(), hidesName: false } },
    { name: 'Maya Stein', relation: { kind: 'none' } },
    { name: 'Felix Moreau', relation: { kind: 'none' }, acceptsAtOnce: true },
  ]
  // The position in the list sets the number: Amara at index 0 gets +447700900100, Leila at index
  // 4 gets +447700900104. Inserting someone shifts the numbers after them, and two equal first
  // names would share one handle, which is the key.
  const members = people.map((person, index) => ({
    ...person,
    handle: person.name.split(' ')[0]!.toLowerCase(),
    number: `+447700900${100 + index}`,
  }))
  yield circleMembers.rows(members.map(member => [member.handle, member]))
  yield rowsOf(
    publicCardHandles,
    members.map(({ handle }) => ({ handle, created_at: asText(now - 100 * DAY_MS) })),
  )
})
