import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy, readRows } from '../../database/query.ts'
import { localMoment } from '../../sample/world/local-time.ts'
import { asText, DAY_MS, HOUR_MS, MINUTE_MS } from '../../sample/world/moments.ts'
import { createMailDraft } from '../actions/drafts/write-draft.ts'
import type { AreaContext } from '../area.ts'
import { savedPreferences } from '../preferences/preferences.ts'
import { type Ask, askRecords } from './ask-records.ts'

interface Person {
  name: string
  email: string
}
type Fields = Partial<Omit<Ask, 'face'>> & { face: Partial<Ask['face']> }
type Maker = (server: AreaContext, people: [Person, Person, Person]) => Fields | Promise<Fields>

const linkOf = ({ name }: Person) => ({
  name,
  initials: name
    .split(' ', 2)
    .map(word => word[0])
    .join(''),
})

const messagesTo =
  (count: number): Maker =>
  async (server, people) => {
    const draftIds: string[] = []
    for (const person of people.slice(0, count)) {
      const bodyText = `Hi ${person.name.split(' ')[0]},\n\nAre you free for a call next week?\n\n${server.owner.firstName}`
      draftIds.push(
        (await createMailDraft(server, { to: [person], subject: 'A call next week?', bodyText })).part.draftId,
      )
    }
    const bigLine = count === 1 ? people[0].name : `${count} emails`
    const words = { verb: 'Send', doneWord: 'Sent', workingWord: 'Sending' }
    return {
      kind: 'send_message',
      draftIds,
      face: {
        kindLabel: 'Email',
        bigLine,
        title: 'A call next week?',
        ...words,
        canEditMessage: true,
        hasMessagePreview: true,
      },
    }
  }

/** Every kind of ask that this server can raise, by the name under which a scene or a control route raises it. */
const MAKERS = {
  text: (_, [person]) => ({
    face: {
      kindLabel: 'Keep watch',
      bigLine: person.name,
      title: 'Tell you about job changes',
      subline: 'From now on',
      doneWord: 'Watching from now on',
    },
  }),
  chain: (_, [first, second]) => ({
    face: {
      kindLabel: 'Introduction',
      form: 'chain',
      bigLine: 'Introduction',
      chain: { first: linkOf(first), second: linkOf(second) },
      title: 'Introduce them',
      verb: 'Introduce',
    },
  }),
  route: () => ({
    face: {
      kindLabel: 'Train',
      form: 'route',
      bigLine: 'London to Rotterdam',
      route: { from: 'London', to: 'Rotterdam' },
      title: 'Friday, 08:16',
      subline: 'One seat',
      verb: 'Book',
      doneWord: 'Booked',
    },
  }),
  money: () => ({
    face: {
      kindLabel: 'Payment',
      form: 'money',
      bigLine: '£1,240.00',
      title: 'Conference stand',
      verb: 'Pay',
      doneWord: 'Paid',
    },
  }),
  draft: messagesTo(1),
  'two drafts': messagesTo(2),
  'three drafts': messagesTo(3),
  invite({ owner, time, record }, [person]) {
    const { timezone } = record(savedPreferences).get()
    const start = localMoment(time.now(), timezone, 2, 15 * HOUR_MS)
    return {
      kind: 'calendar_invite',
      face: {
        kindLabel: 'Invite',
        title: `With ${person.name}`,
        verb: 'Send',
        doneWord: 'Sent',
        workingWord: 'Sending the invite',
        canEditEvent: true,
      },
      event: {
        title: `Catch-up with ${person.name}`,
        startIso: asText(start),
        endIso: asText(start + 30 * MINUTE_MS),
        guests: [person.email],
        place: null,
        conference: true,
        conferenceName: 'Video call',
        message: '',
        calendar: owner.work.email,
        calendarName: 'Work',
        timezone,
      },
    }
  },
  phone: () => ({
    accepts: ['face', 'tap'],
    face: { kindLabel: 'Sign-in', bigLine: 'Use a saved password', title: 'For the booking site' },
  }),
  'linkedin check': () => ({
    kind: 'linkedin_check',
    origin: 'app',
    face: { kindLabel: 'LinkedIn', bigLine: 'Pass LinkedIn’s check' },
  }),
  expiring: ({ time }) => ({
    expiresAt: time.now() + 15_000,
    face: { kindLabel: 'Reservation', bigLine: 'A table for two', title: 'Held for 15 seconds' },
  }),
  failing: () => ({
    twist: 'fails',
    face: { kindLabel: 'Reservation', bigLine: 'A meeting room', title: 'This one fails' },
  }),
  changed: () => ({
    twist: 'changes',
    face: { kindLabel: 'Reservation', bigLine: 'A taxi at nine', title: 'This one changes as you answer' },
  }),
} satisfies Record<string, Maker>

export type SampleAskName = keyof typeof MAKERS
export const SAMPLE_ASK_NAMES = Object.keys(MAKERS) as SampleAskName[]

export async function raiseSampleAsk(
  server: AreaContext,
  name: SampleAskName,
  conversationId: string | null,
): Promise<Ask> {
  const { database, owner, time, records } = server
  const found = await readRows(
    database,
    sql<Person>`SELECT full_name AS name, primary_email AS email FROM contacts c
      WHERE ${ownedBy(owner, 'c')} AND NOT is_self AND primary_email IS NOT NULL ORDER BY last_touch_at DESC NULLS LAST, id LIMIT 3`,
  )
  const [first = { name: owner.name, email: owner.personal.email }, second = first, third = first] = found
  const make: Maker = MAKERS[name]
  const { face, ...fields } = await make(server, [first, second, third])
  const now = time.now()
  const ask: Ask = {
    id: crypto.randomUUID(),
    kind: 'approve_action',
    origin: 'chat',
    state: 'open',
    face: {
      kindLabel: 'Qiro asks',
      form: 'text',
      left: 'Not now',
      verb: 'Approve',
      doneWord: 'Done',
      workingWord: 'Working on it',
      ...face,
    },
    accepts: ['face', 'tap', 'session'],
    conversationId,
    openedAt: now,
    islandUntil: now + 10 * MINUTE_MS,
    expiresAt: now + DAY_MS,
    draftIds: [],
    version: 1,
    ...fields,
  }
  records(askRecords).set(ask.id, ask)
  return ask
}
