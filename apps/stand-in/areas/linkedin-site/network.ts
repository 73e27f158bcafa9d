import { type Career, careerOf } from '../../sample/world/careers.ts'
import type { Company } from '../../sample/world/companies.ts'
import { isConnection, memberIdOf, profileUrnOf } from '../../sample/world/linkedin-identity.ts'
import { createPeople, type Person } from '../../sample/world/people.ts'
import { createRandom } from '../../sample/world/random.ts'
import { createWorld, type World } from '../../sample/world/world.ts'
import type { AreaContext } from '../area.ts'

export interface Member extends Pick<
  Person,
  'firstName' | 'lastName' | 'name' | 'handle' | 'place' | 'company' | 'career' | 'portraitPath'
> {
  memberId: string
  urn: string
  /** From the owner, who is 0. */
  degree: 0 | 1 | 2 | 3
}

/** What LinkedIn knows: the sample's people, and what has happened since the product last read them. */
export interface Network {
  owner: Member
  /** The most recently added first. */
  connections: Member[]
  /** Connections that the sample's tables don't have yet. */
  newConnections: Member[]
  /** Connections whose job is newer than the sample's. */
  movers: Member[]
  /** The second and third degree, the sample's leads among them. */
  strangers: Member[]
  /** Their profiles answer 403. */
  restricted: ReadonlySet<Member>
  companies: Company[]
  /** Its page answers 404. */
  closedCompany: Company
  /** By vanity name, member id or profile URN. */
  find(identity: string): Member | undefined
  /** The owner's connections who are also connected to this member. */
  mutualsOf(member: Member): Member[]
}

const NEW_CONNECTIONS = 30
const MOVERS = 10
const SECOND_DEGREE = 45
const THIRD_DEGREE = 15
/** Mutual connections come from a small circle, so that a search through one of them finds several people. */
const CIRCLE_SIZE = 40
/** The first stranger has three pages of them. */
const MAX_MUTUALS = 23

/** For `context.shared`, on first use: a large sample takes a moment. */
export const openNetwork = ({ sample, time }: AreaContext) => createNetwork(createWorld({ ...sample, now: time.now() }))

function createNetwork(world: World): Network {
  const { seed, people, companies } = world
  // A longer series begins with the same people.
  const further = createPeople(seed, people.length + NEW_CONNECTIONS + SECOND_DEGREE + THIRD_DEGREE, companies)
  const others = further.slice(people.length + NEW_CONNECTIONS)

  const newConnections = further
    .slice(people.length, people.length + NEW_CONNECTIONS)
    .map(person => memberOf(person, 1))
  const known = people.filter(isConnection).map(person => memberOf(person, 1))
  const movers = known.slice(0, MOVERS).map(member => withNewJob(member, world))
  const connections = [...newConnections, ...movers, ...known.slice(MOVERS)]
  const strangers = [
    ...others.map((person, index) => memberOf(person, index < SECOND_DEGREE ? 2 : 3)),
    ...people.filter(person => !isConnection(person)).map(person => memberOf(person, 2)),
  ]
  const owner = ownerMember(world)
  const circle = connections.slice(0, CIRCLE_SIZE)
  const byIdentity = new Map<string, Member>()
  for (const member of [owner, ...connections, ...strangers]) {
    for (const identity of [member.handle, member.memberId, member.urn]) byIdentity.set(identity, member)
  }

  return {
    owner,
    connections,
    newConnections,
    movers,
    strangers,
    restricted: new Set(known.slice(MOVERS).slice(-2)),
    companies,
    closedCompany: companies.at(-1)!,
    find: identity => byIdentity.get(identity),
    mutualsOf(member) {
      if (member.degree === 0 || member.degree === 3) return []
      const random = createRandom(`${member.memberId} mutuals`)
      const count = member === strangers[0] ? MAX_MUTUALS : random.integer(1, 8)
      return random.some(
        circle.filter(other => other !== member),
        count,
      )
    },
  }
}

/** A number that LinkedIn would give a member, a place or a school. */
export const numberOf = (name: string) => createRandom(name).integer(100_000_000, 999_999_999)
export const locationOf = ({ place }: Pick<Member, 'place'>) => `${place.city}, ${place.country}`

function memberOf(
  person: Omit<Member, 'memberId' | 'urn' | 'degree'> & { profileId: string },
  degree: Member['degree'],
) {
  const { firstName, lastName, name, handle, place, company, career, portraitPath } = person
  const identity = { memberId: memberIdOf(person), urn: profileUrnOf(person), degree }
  return { firstName, lastName, name, handle, place, company, career, portraitPath, ...identity }
}

function ownerMember({ owner, companies }: World): Member {
  const company = companies[0]!
  const { roles, ...drawn } = careerOf(createRandom(owner.profileId), company, companies, 1)
  const career: Career = {
    ...drawn,
    title: owner.title,
    headline: `${owner.title} at ${company.name}`,
    roles: roles.map(role => (role.isCurrent ? { ...role, title: owner.title } : role)),
  }
  return memberOf({ ...owner, company, career }, 0)
}

function withNewJob(member: Member, { companies, now }: World): Member {
  const random = createRandom(`${member.memberId} new job`)
  const company = random.pick(companies.slice(1, -1).filter(other => other !== member.company))
  const { title } = careerOf(random, company, companies, 1)
  const startDate = `${new Date(now).getUTCFullYear()}-01`
  const roles = [
    { title, companyName: company.name, isCurrent: true, startDate },
    ...member.career.roles.map(role => (role.isCurrent ? { ...role, isCurrent: false, endDate: startDate } : role)),
  ]
  return { ...member, company, career: { ...member.career, title, headline: `${title} at ${company.name}`, roles } }
}
