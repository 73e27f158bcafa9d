import { sleep, type Time } from '@zenqo/contracts/time.ts'
import type { SiteAnswer } from '../../../linkedin/testing/fake-engine.ts'
import { batchPayload, connectionsPayload, mePayload, profileEntity } from '../../../linkedin/testing/payloads.ts'
import type { Chance } from './chance.ts'
import type { Read, Rules } from './rules.ts'

const CONNECTIONS = 90
const PAGE = 30
const ORIGIN = 'https://www.linkedin.com'

export const LINKEDIN_TROUBLES = {
  throttles: { status: 429 },
  denies: { status: 999 },
  refuses: { status: 403 },
  'has nothing': { status: 404 },
  fails: { status: 500 },
  garbles: { body: 'unreadable' },
  challenges: { status: 403, body: 'cf-chl-widget' },
  expires: { status: 401 },
  'asks for a check': { finalUrl: `${ORIGIN}/checkpoint/challenge/x` },
  hangs: null,
  breaks: { error: 'Failed to fetch' },
  'cuts the page off': { error: 'Failed to fetch' },
} satisfies Record<string, SiteAnswer | null>
export type LinkedInTrouble = keyof typeof LINKEDIN_TROUBLES

/** Pages that can fail alone, named after the lane that reads them. */
export const PAGES = ['member', 'connections', 'companies', 'first', 'identity', 'job'] as const
export const PAGE_FAULTS = [
  { status: 400 },
  { status: 401 },
  { status: 403 },
  { status: 404 },
  { status: 500 },
  { body: '<html>' },
  { body: {} },
  { error: 'Failed to fetch' },
] satisfies SiteAnswer[]

/** A LinkedIn that takes its time, and that can be in trouble. */
export function createLinkedIn(deps: { time: Time; chance: Chance; rules: Rules; isConnecting(): boolean }) {
  const { time, chance, rules } = deps
  const site = {
    trouble: null as LinkedInTrouble | null,
    brokenPage: null as { page: Read['lane']; fault: SiteAnswer } | null,
    /** Of the application. The answers to earlier requests are lost with each. */
    restarts: 0,
    answer,
    load,
  }

  /** Of the page that makes the requests. */
  async function load() {
    await sleep(time, chance.between(50, 4000))
    if (site.trouble !== 'cuts the page off') return
    rules.onLost()
    throw new Error('ERR_CONNECTION_RESET')
  }

  async function answer(url: URL): Promise<SiteAnswer> {
    const read = classify(url, deps.isConnecting())
    rules.onRead(read)
    const { restarts } = site
    await sleep(time, chance.between(50, 4000))
    if (site.trouble === 'hangs' || restarts < site.restarts) return new Promise(() => {})
    const troubled = site.trouble && LINKEDIN_TROUBLES[site.trouble]
    if (troubled && 'status' in troubled && (troubled.status === 429 || troubled.status === 999)) {
      rules.onThrottled(troubled.status)
    }
    if (troubled && 'error' in troubled) rules.onLost()
    if (troubled && 'status' in troubled) rules.onRefused(read)
    if (troubled) return troubled
    if (site.brokenPage?.page === read.lane) return site.brokenPage.fault
    if (read.lane === 'user' && url.pathname.endsWith('/me')) rules.onConnected()
    rules.onAnswered(read)
    return { body: payloadFor(url, read) }
  }

  function payloadFor(url: URL, { names }: Read) {
    if (url.pathname.endsWith('/me')) return mePayload('owner')
    if (!url.pathname.endsWith('/connections')) return batchPayload(names)
    const start = Number(url.searchParams.get('start'))
    const people = Array.from({ length: Math.min(PAGE, CONNECTIONS - start) }, (_, index) =>
      profileEntity(`friend-${start + index}`, { headline: `Since ${Math.floor(time.monotonic() / 7_200_000)}` }),
    )
    return connectionsPayload(people, CONNECTIONS)
  }
  return site
}

/** The server names its profiles after the lane that is to read them. */
function classify({ pathname, search, searchParams }: URL, isConnecting: boolean): Read {
  if (pathname.endsWith('/me')) {
    return isConnecting ? { lane: 'user', names: [] } : { lane: 'member', names: ['member'] }
  }
  if (pathname.endsWith('/connections')) {
    return { lane: 'connections', names: [`connections-${searchParams.get('start')}`] }
  }
  const company = /\/companies\/(\d+)$/.exec(pathname)?.[1]
  if (company) return { lane: 'companies', names: [`company-${company}`] }
  const names = [...decodeURIComponent(search).matchAll(/fsd_profile:([\w-]+)/g)].map(match => match[1]!)
  if (names.length === 0) names.push(searchParams.get('memberIdentity') ?? '')
  const lane = names[0]!.split('-')[0]
  return { lane: lane === 'first' || lane === 'identity' || lane === 'job' ? lane : 'user', names }
}
