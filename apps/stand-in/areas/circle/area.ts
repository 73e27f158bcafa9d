/*
 * Serves the routes for trusted people by moving stored members from one relation to another. A
 * route that changes a link first finds the member with `memberOf` or `request`, which also check
 * the present relation, and then stores the new one through `relate`. Link and block ids live
 * inside the relation, so they vanish when it ends, and a second call with the same id gets a 404.
 * A lookup changes nothing: it only hands out the token that a later request sends back.
 */
import { validateCardHandle } from '@zenqo/contracts/card-handle.ts'
import {
  circleLookupRequestSchema,
  circleSettingsSchema,
  circleTrustRequestSchema,
  type CircleLookup,
  type CirclePeople,
} from '@zenqo/contracts/circle.ts'
import { cardPhoneSchema } from '@zenqo/contracts/owner-card.ts'
import { readBody } from '../../http/read-body.ts'
import { noContent } from '../../http/responses.ts'
import { defineArea } from '../area.ts'
import { readCard } from '../identity/card.ts'
import { problem } from '../identity/problem.ts'
import {
  circleMembers,
  identityOf,
  listMembers,
  suggestMe,
  trustedRowOf,
  type Member,
  type Relation,
} from './members.ts'

/** Trusted people. The other users are records: they never act, except that some accept a request at once. */
export default defineArea(context => {
  const { signedIn, database, records, record, time } = context
  const members = records(circleMembers)
  const now = () => new Date(time.now()).toISOString()

  // Stores a changed copy under the same handle. The caller's own `member` keeps the old relation,
  // so a response has to be built from the returned one.
  function relate(member: Member, relation: Relation): Member {
    const changed = { ...member, relation }
    members.set(member.handle, changed)
    return changed
  }

  // A link of the wrong kind gets the same 404 as an unknown id. An accepted link can therefore be
  // removed but not cancelled, and accepting twice fails the second time.
  function memberOf(id: string | undefined, ...kinds: Relation['kind'][]) {
    const member = members.values().find(({ relation }) => 'id' in relation && relation.id === id)
    if (!member || !kinds.includes(member.relation.kind)) throw problem(404, 'not_found', 'This is no longer there.')
    return member
  }

  /** A token reads "WAY:KEY". The key of a hit by number is the number, so that it gives no name away. */
  function request(token: string): Member {
    // `number:+447700900104` is compared with the numbers; any other way, such as `username:maya`
    // or `suggestion:priya`, with the handles. An empty token leaves `key` undefined, which
    // matches nobody and ends in the 404.
    const [way, key] = token.split(':')
    const member = members.values().find(({ handle, number }) => key === (way === 'number' ? number : handle))
    if (!member) throw problem(404, 'not_found', 'This person is no longer on zenqo.')
    const { relation, acceptsAtOnce } = member
    if (relation.kind === 'blocked') throw problem(409, 'invalid', 'Unblock this person before you send a request.')
    // Asking someone who has already asked the owner accepts their request, and the link keeps its
    // id.
    if (relation.kind === 'incoming') return relate(member, { kind: 'accepted', id: relation.id, since: now() })
    // What is left here is requested or accepted. It is returned as it stands, so a repeated
    // request keeps its id and its date.
    if (relation.kind !== 'none') return member
    const link = { id: crypto.randomUUID(), since: now() }
    // Only a pending request can hide the name. Once accepted, the relation has no `hidesName`,
    // and `identityOf` shows the name.
    return relate(
      member,
      acceptsAtOnce ? { ...link, kind: 'accepted' } : { ...link, kind: 'requested', hidesName: way === 'number' },
    )
  }

  // Builds the handler for decline, cancel, remove and unblock, which differ only in the kind they
  // start from. Afterwards the person can be asked again.
  const endRelation = (kind: Relation['kind']) =>
    signedIn(({ parameters }) => {
      relate(memberOf(parameters['id'], kind), { kind: 'none' })
      return noContent()
    })

  return {
    'GET /api/circle/people': signedIn(async () => {
      const { handle } = await database.read(on => readCard(on, context))
      const people = { ...listMembers(members.values()), suggestMe: record(suggestMe).get(), handle }
      return Response.json(people satisfies CirclePeople)
    }),
    'POST /api/circle/lookup': signedIn(async ({ request }) =>
      Response.json(lookUp(members.values(), (await readBody(request, circleLookupRequestSchema)).query)),
    ),
    'POST /api/circle/requests': signedIn(async call => {
      const { target, suggestionId } = await readBody(call.request, circleTrustRequestSchema)
      return Response.json(trustedRowOf(request(target ?? suggestionId ?? '')))
    }),
    'POST /api/circle/links/:id/accept': signedIn(({ parameters: { id = '' } }) =>
      Response.json(trustedRowOf(relate(memberOf(id, 'incoming'), { kind: 'accepted', id, since: now() }))),
    ),
    'POST /api/circle/links/:id/decline': endRelation('incoming'),
    'POST /api/circle/links/:id/cancel': endRelation('requested'),
    'POST /api/circle/links/:id/remove': endRelation('accepted'),
    'POST /api/circle/links/:id/block': signedIn(({ parameters }) => {
      const member = memberOf(parameters['id'], 'incoming', 'requested', 'accepted')
      // The block gets an id of its own, and the link's id stops working. Whether the name was
      // hidden carries over: blocking someone with a pending request by number still shows only
      // the number.
      const row = { ...identityOf(member), blockId: crypto.randomUUID() }
      relate(member, { kind: 'blocked', id: row.blockId, hidesName: row.name === null })
      return Response.json(row)
    }),
    'DELETE /api/circle/blocks/:id': endRelation('blocked'),
    'PUT /api/circle/settings': signedIn(async ({ request }) => {
      const settings = await readBody(request, circleSettingsSchema)
      record(suggestMe).set(settings.suggestMe)
      return Response.json(settings)
    }),
  }
})

function lookUp(members: readonly Member[], query: string): CircleLookup {
  // A query that reads as a phone number is settled here and is never tried as a username.
  // `number` is undefined when parsing fails.
  const { data: number } = cardPhoneSchema.safeParse(query)
  if (number) {
    const isKnown = members.some(member => member.number === number)
    return isKnown ? { found: true, by: 'number', target: `number:${number}` } : { found: false, reason: 'number' }
  }
  const { handle, status } = validateCardHandle(query.replace(/^@/, ''))
  // Only these two outcomes make the query invalid. With any other status the handle is still
  // searched for, since it may belong to a member.
  if (status === 'length' || status === 'characters') return { found: false, reason: 'invalid' }
  const member = members.find(member => member.handle === handle)
  if (!member) return { found: false, reason: 'username' }
  return { found: true, by: 'username', name: member.name, target: `username:${handle}` }
}
