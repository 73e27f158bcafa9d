import { sql } from '@zenqo/local-db/schema/sql.ts'
import { addMember, type Change } from '../../../actions/receipts/changes.ts'
import type { Action } from '../../../actions/receipts/receipts.ts'
import { describeFilter, parsePeopleFilter } from '../lookup/people-filter.ts'
import {
  type Contact,
  contactEntity,
  contactReference,
  filterCondition,
  findContacts,
  findNamed,
  findOne,
} from '../lookup/people.ts'
import { findGroups, type Group, groupReference } from '../lookup/work.ts'
import { type Rule, rule, wordsOf } from '../play.ts'
import type { Asking, LiveTurn } from '../turn.ts'
import { counted, joined, MAX_ROWS, plain } from '../wording.ts'
import { takeAction } from './acting.ts'

const MAX_ADDED = 100

export const addToGroup = rule<LiveTurn>(
  /^add (.+) to (?:the |my )?(?:group )?(.+?)(?: group)?$/i,
  'Add them to the group',
  async (turn, who, name) => {
    const [group] = await findGroups(turn, sql`lower(g.name) = lower(${name}::text)`)
    if (group) return addPeople(turn, group, who)
    const groups = await findGroups(turn, sql`TRUE`)
    const others = groups.length > 0 ? ` Your groups include ${joined(groups.map(other => plain(other.name)))}.` : ''
    await turn.say(`You have no group named “${plain(name)}”.${others}`)
    turn.refer(groups.map(groupReference))
  },
)

/** The user describes a new group. It may still be on its way through the outbox. */
export const fillGroup: Rule<LiveTurn> = ({ request: { groupCreation }, text }) => {
  if (!groupCreation) return null
  const find = async (asking: Asking) => (await findGroups(asking, sql`g.id = ${groupCreation.groupId}`))[0]
  return {
    plan: 'Fill the group',
    isReady: async asking => (await find(asking)) !== undefined,
    async answer(turn) {
      const group = await find(turn)
      return group
        ? addPeople(turn, group, wordsOf(text).replace(/^add /i, ''))
        : turn.say('This group no longer exists.')
    },
  }
}

export async function addMembersAction(asking: Asking, group: Group, contacts: readonly Contact[]): Promise<Action> {
  const members = await asking.query(
    sql<{ id: string }>`SELECT contact_id AS id FROM contact_list_members WHERE list_id = ${group.id}`,
  )
  const memberIds = new Set(members.map(({ id }) => id))
  const changes = contacts
    .map(contactEntity)
    .map((entity): Change => (memberIds.has(entity.id) ? { entity } : addMember(group.id, entity)))
  return { action: 'group.add_members', subject: { type: 'group', id: group.id, label: group.name }, changes }
}

async function addPeople(turn: LiveTurn, group: Group, words: string) {
  const found = await findPeople(turn, words)
  if (!found) return
  const { contacts, total } = found
  const { items } = await takeAction(
    turn,
    `Adding people to ${group.name}`,
    await addMembersAction(turn, group, contacts),
  )
  const added = contacts.filter((_, index) => items[index]?.status === 'applied')
  const named = added.length <= MAX_ROWS ? added : []
  const who =
    named.length > 0 ? joined(named.map(contact => plain(contact.fullName))) : counted(added.length, 'person', 'people')
  const rest = total > contacts.length ? ` ${total} people fit; I add at most ${MAX_ADDED} at a time.` : ''
  await turn.say(`I added ${added.length > 0 ? who : 'nobody new'} to ${plain(group.name)}.${rest}`)
  turn.refer([...named.map(contactReference), groupReference(group)])
}

/** By a list of names, or else by a description. When that fails it says why, and returns null. */
async function findPeople(turn: LiveTurn, words: string) {
  const names = words.split(/,? and |, /i)
  if ((await findNamed(turn, names[0]!)).total > 0) {
    const contacts = new Map<string, Contact>()
    for (const name of names) {
      const contact = await findOne(turn, name)
      if (!contact) return null
      contacts.set(contact.id, contact)
    }
    return { contacts: [...contacts.values()], total: contacts.size }
  }
  const filter = parsePeopleFilter(words)
  const found = await turn.tool('search_contacts', filter, 'Searching your contacts', () =>
    findContacts(turn, filterCondition(filter), { limit: MAX_ADDED }),
  )
  if (found.total > 0) return found
  await turn.say(
    `I found nobody by that name, and nobody${plain(describeFilter(filter))}. A script answers here: it understands names, and descriptions like “founders in London”.`,
  )
  return null
}
