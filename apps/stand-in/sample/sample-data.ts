import { mailRows } from './mail/mail-rows.ts'
import { createThreads } from './mail/threads.ts'
import type { TableRows } from './table-rows.ts'
import { calendarRows, createMeetings } from './work/calendar.ts'
import { feedRows } from './work/feed.ts'
import { groupRows } from './work/groups.ts'
import { noteRows } from './work/notes.ts'
import { openLoopRows } from './work/open-loops.ts'
import { taskRows } from './work/tasks.ts'
import { createTouches, touchRows } from './work/touches.ts'
import { createCompanies } from './world/companies.ts'
import { accountRows, companyRows, peopleRows } from './world/network-rows.ts'
import { createOwner } from './world/owner.ts'
import { createPeople } from './world/people.ts'

export interface SampleOptions {
  /** Milliseconds since the Unix epoch. Every time in the data lies relative to it. */
  now: number
  /** How many people the owner knows; 200 by default, in 60 companies. */
  people?: number
  /** How many conversations there are by mail, of two mails on average; 150 by default. */
  threads?: number
  /** The product server's origin, from which the portraits and logos come. */
  origin?: string
  seed?: string
}

/** The owner corresponds and meets with so many people; a larger network is made of acquaintances. */
const CLOSE_PEOPLE = 200
const PEOPLE_A_COMPANY = 3.4

/** One workspace, in an order in which every reference finds its row. The same options give the same rows. */
export function* createSampleData({
  now,
  people: peopleCount = 200,
  threads: threadCount = 150,
  origin = 'https://zenqo.example',
  seed = 'zenqo',
}: SampleOptions): Generator<TableRows> {
  const owner = createOwner(seed)
  const companies = createCompanies(seed, Math.max(60, Math.ceil(peopleCount / PEOPLE_A_COMPANY)))
  const people = createPeople(seed, peopleCount, companies)
  const close = people.slice(0, CLOSE_PEOPLE)
  const threads = createThreads(seed, now, owner, close, threadCount)
  const meetings = createMeetings(seed, now, close)
  const touches = createTouches(seed, now, people, threads, meetings)

  yield* accountRows(owner, now)
  yield* companyRows(owner, now, origin, companies, people)
  yield* peopleRows(owner, now, origin, companies, people, touches)
  yield touchRows(owner, touches)
  yield* mailRows(owner, threads)
  yield* openLoopRows(owner, threads)
  yield* calendarRows(owner, meetings)
  yield* noteRows(seed, owner, now, close, companies)
  yield taskRows(seed, owner, now, close)
  yield* groupRows(seed, owner, now, close, touches)
  yield feedRows(seed, owner, now, origin, close, companies)
}
