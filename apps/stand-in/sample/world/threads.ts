import { MINUTE_MS, WORKING_DAY_MS, workingMomentBefore } from './moments.ts'
import type { MailAccount, Owner } from './owner.ts'
import type { Person } from './people.ts'
import { createRandom, type Random } from './random.ts'
import { circulars, type Circular } from './circulars.ts'
import { conversations, type Conversation } from './conversations.ts'

export interface Thread {
  id: string
  providerId: string
  account: MailAccount
  subject: string
  from: { kind: 'person'; person: Person } | { kind: 'circular'; circular: Circular }
  /** Oldest first. */
  messages: Message[]
  open: Conversation['open'] | null
  place: 'inbox' | 'archive' | 'trash' | 'spam'
  isUnread: boolean
  isStarred: boolean
}
export interface Message {
  id: string
  providerId: string
  headerId: string
  isFromOwner: boolean
  sentAt: number
  text: string
  files: File[]
}
export interface File {
  id: string
  name: string
}

const MAX_AGE_MS = 90 * WORKING_DAY_MS
/** Ids count back from this moment rather than from now, so that every start gives the same ones. */
export const ID_EPOCH = Date.UTC(2026, 0, 1)
const KEPT = ['archive', 'archive', 'archive', 'archive', 'trash'] as const
const SORTED_OUT = ['archive', 'archive', 'archive', 'trash', 'spam'] as const
const PORTS = ['Bergen', 'Rotterdam', 'Lisbon', 'Gdańsk', 'Valencia', 'Felixstowe', 'Gothenburg', 'Piraeus']
const DAYS = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday']

/** All mail of the owner, the newest thread first. The same words come back only after all others had their turn. */
export function createThreads(
  seed: string,
  now: number,
  owner: Owner,
  people: readonly Person[],
  count: number,
): Thread[] {
  const random = createRandom(`${seed} mail`)
  const all = [...conversations, ...circulars]
  const rounds = Array.from({ length: Math.ceil(count / all.length) }, () => random.some(all, all.length))
  return rounds
    .flat()
    .slice(0, count)
    .map((script, index) => {
      const age = (index + random.next()) / count
      const ageMs = MAX_AGE_MS * age ** 1.6
      const times = { lastAt: workingMomentBefore(now, ageMs), idTime: ID_EPOCH - ageMs }
      const isRecent = index < all.length
      const thread =
        'messages' in script
          ? converse(random, owner, people, script, times, isRecent)
          : announce(random, owner, script, times)
      return {
        ...thread,
        id: random.uuidAt(times.idTime),
        providerId: random.hex(16),
        place:
          isRecent || random.chance(0.3) ? 'inbox' : random.pick(thread.from.kind === 'person' ? KEPT : SORTED_OUT),
        isUnread: isRecent && !thread.messages.at(-1)!.isFromOwner && random.chance(0.6),
        isStarred: random.chance(0.08),
      }
    })
}

interface ThreadTimes {
  lastAt: number
  idTime: number
}
type Written = Pick<Thread, 'account' | 'subject' | 'from' | 'messages' | 'open'>

function converse(
  random: Random,
  owner: Owner,
  people: readonly Person[],
  script: Conversation,
  { lastAt, idTime }: ThreadTimes,
  isRecent: boolean,
): Written {
  const suited = people.filter(({ company }) => script.industries?.includes(company.industry) ?? true)
  const person = random.pick(suited.length > 0 ? suited : people)
  const others = people.filter(({ id }) => id !== person.id)
  const other = random.pick(others.length > 0 ? others : people)
  const fill = filler({
    first: person.firstName,
    title: person.career.title,
    company: person.company.name,
    does: person.company.does,
    city: person.place.city,
    other: other.name,
    otherCompany: other.company.name,
    port: random.pick(PORTS),
    day: random.pick(DAYS),
  })
  const times = [lastAt]
  while (times.length < script.messages.length) {
    times.unshift(workingMomentBefore(times[0]!, random.integer(20, 20 * 60) * MINUTE_MS))
  }
  const files = script.files?.map(name => ({ id: random.uuid(), name })) ?? []
  return {
    account: owner.work,
    subject: fill(script.subject),
    from: { kind: 'person', person },
    messages: script.messages.map((text, index) => ({
      ...identify(random, idTime + index, person.company.domain),
      isFromOwner: (script.begins === 'me') === (index % 2 === 0),
      sentAt: times[index]!,
      text: fill(text),
      files: index === 0 ? files : [],
    })),
    open:
      script.open && isRecent
        ? { ...script.open, title: fill(script.open.title), quote: fill(script.open.quote) }
        : null,
  }
}

function announce(random: Random, owner: Owner, circular: Circular, { lastAt: sentAt, idTime }: ThreadTimes): Written {
  const domain = circular.fromEmail.split('@')[1]!
  const text = circular.sections.map(([heading, words]) => `${heading}\n${words}`).join('\n\n')
  return {
    account: circular.category === 'newsletter' ? owner.work : owner.personal,
    subject: circular.subject,
    from: { kind: 'circular', circular },
    messages: [{ ...identify(random, idTime, domain), isFromOwner: false, sentAt, text, files: [] }],
    open: null,
  }
}

const identify = (random: Random, time: number, domain: string) => ({
  id: random.uuidAt(time),
  providerId: random.hex(16),
  headerId: `<${random.hex(20)}@${domain}>`,
})

/** Puts values in the place of words in braces. */
function filler(values: Readonly<Record<string, string>>) {
  return (text: string) =>
    text.replace(/\{(\w+)\}/g, (_, name: string) => {
      const value = values[name]
      if (value === undefined) throw new Error(`Nothing to fill in for {${name}}`)
      return value
    })
}
