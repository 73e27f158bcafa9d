import type { PGlite } from '@electric-sql/pglite'
import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import type { TableRows } from '../table-rows.ts'
import { createCompanies } from './companies.ts'
import { createMeetings } from './meetings.ts'
import { createOwner } from './owner.ts'
import { createPeople } from './people.ts'
import { createThreads } from './threads.ts'
import { createTouches } from './touches.ts'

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

/** The people, mail and meetings that the rows of all areas refer to. There may be as few as one person. */
export function createWorld({
  now,
  people: peopleCount = 200,
  threads: threadCount = 150,
  origin = API_ORIGIN,
  seed = 'zenqo',
}: SampleOptions) {
  const owner = createOwner(seed)
  const companies = createCompanies(seed, Math.max(60, Math.ceil(peopleCount / PEOPLE_A_COMPANY)))
  const people = createPeople(seed, peopleCount, companies)
  const close = people.slice(0, CLOSE_PEOPLE)
  const threads = createThreads(seed, now, owner, close, threadCount)
  const meetings = createMeetings(seed, now, close)
  const touches = createTouches(seed, now, people, threads, meetings)
  return { seed, now, origin, owner, companies, people, close, threads, meetings, touches }
}
export type World = ReturnType<typeof createWorld>

export type AreaSample = (world: World) => Iterable<TableRows>

/**
 * The default export of `areas/NAME/sample.ts`, which is found by itself. It takes chance from `createRandom` and
 * times from `world.now`, so that the same world gives the same rows.
 */
export const defineSample = (sample: AreaSample) => sample

/** The default export of `areas/NAME/derived-sample.ts`: adds rows that are made by querying the rest of the sample. */
export type DerivedSample = (database: Pick<PGlite, 'query'>, options: SampleOptions) => Promise<void>
