/*
 * Takes a daemon through one full sweep of a made-up network, with a file store in a temporary
 * place given by `printLongestBlock`. The pages are built before the run, while the site and the
 * server answer from memory in later turns of the event loop. The run ends when the daemon's
 * status reports a finished sync, and it fails if the reported count is not the whole network.
 */
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { mePayload, profileEntity, urnOf } from '../../linkedin/testing/payloads.ts'
import type { ServerTransport } from '../../server/transport.ts'
import { createFileStore } from '../../shell/storage/file-store.ts'
import { printLongestBlock } from '../../testing/longest-block.ts'
import { composeDaemon } from './compose-daemon.ts'

// Sweeps a network of 30,000 connections, none of which the server knows.

const CONNECTIONS = 30_000
/**
 * Must divide `CONNECTIONS` evenly: 30,000 / 1000 gives the 30 pages built below. The site also
 * divides the requested `start` by it to find a page.
 */
const PAGE_SIZE = 1000
const PICTURE_SIZES = [100, 200, 400, 800]
/** The sweep pauses for seconds after each page, which blocks nothing. */
const hurriedTime: Time = { ...systemTime, after: (delayMs, work) => systemTime.after(delayMs / 20, work) }

/**
 * Built up front, so that making and serialising the pages does not count as work of the run
 * itself.
 */
const pages = Array.from({ length: CONNECTIONS / PAGE_SIZE }, (_, index) => pageFrom(index * PAGE_SIZE))

/** By the last part of the path. Every answer comes as an event of its own, as it does from the network. */
const SERVER_ANSWERS: Record<string, object> = {
  'linkedin-access': { allowed: true },
  poll: { accepted: true, next: null },
  bulk: { created: 500, updated: 0, duplicates: 0, total: 500 },
  next: { next: null },
  jobs: { jobs: [] },
}
const transport: ServerTransport = {
  async request({ url }) {
    // Ends the current turn of the event loop. Without it the answers would arrive as microtasks,
    // and many requests in a row could look like one long block.
    await nextTurn()
    const answer = SERVER_ANSWERS[new URL(url).pathname.split('/').at(-1)!]
    // A route missing from the table is answered with 503 and an empty object, not with an
    // exception.
    return { status: answer ? 200 : 503, headers: {}, text: () => JSON.stringify(answer ?? {}) }
  },
}

await printLongestBlock(async folder => {
  const shell = createFakeShell({ process: { userDataDirectory: folder } })
  const store = createFileStore(join(folder, 'store'))
  const { daemon, site } = composeDaemon({ shell, time: hurriedTime, store, transport })
  site.signIn()
  site.answer = async ({ pathname, searchParams }) => {
    await nextTurn()
    if (!pathname.endsWith('/connections')) return { body: mePayload('owner') }
    // A `start` of 2000 picks `pages[2]`. A `start` that is no multiple of the page size would
    // find no page.
    return { body: pages[Number(searchParams.get('start')) / PAGE_SIZE]! }
  }
  // Subscribed before the daemon starts, so that the end of the sweep cannot be missed. Later
  // status changes call `resolve` again, which has no effect on a settled promise.
  const swept = new Promise<number | null>(resolve =>
    daemon.status.subscribe(({ lastSyncAt, lastSyncCount }) => lastSyncAt !== null && resolve(lastSyncCount)),
  )
  daemon.start()
  const count = await swept
  daemon.stop()
  // A sweep that stopped early would have done less work, and its longest block would say nothing
  // about the full network.
  if (count !== CONNECTIONS) throw new Error(`The sweep sent ${count} connections`)
})

/** As long as LinkedIn's own: each connection comes with its profile, picture, place and company. */
function pageFrom(start: number): string {
  const numbers = Array.from({ length: PAGE_SIZE }, (_, index) => start + index)
  // Each number gives four entities, so a page carries 4000. Places repeat within a page, since 0
  // and 900 share a place; companies repeat only after 4000 connections, which is four pages
  // later.
  const included = numbers.flatMap(number => {
    const name = `member-number-${number}`
    const picture = `https://media.licdn.com/dms/image/v2/D4D03AQ${number}/profile-displayphoto-shrink_`
    return [
      {
        $type: 'com.linkedin.voyager.dash.relationships.Connection',
        entityUrn: `urn:li:fsd_connection:${name}`,
        connectedMember: urnOf(name),
        '*connectedMemberResolutionResult': urnOf(name),
      },
      profileEntity(name, {
        headline: `Head of Operations, region ${number} at Harbour Company ${number % 4000}`,
        profilePicture: {
          displayImageReference: {
            vectorImage: {
              rootUrl: picture,
              artifacts: PICTURE_SIZES.map(size => ({
                width: size,
                height: size,
                fileIdentifyingUrlPathSegment: `${size}_${size}/0/1700000000000?e=1900000000&v=beta&t=${number}`,
                expiresAt: 1_900_000_000_000,
              })),
            },
          },
        },
        geoLocation: { '*geo': `urn:li:fsd_geo:${number % 900}` },
        '*company': `urn:li:fsd_company:${number % 4000}`,
      }),
      { entityUrn: `urn:li:fsd_geo:${number % 900}`, defaultLocalizedName: `Place ${number % 900}, Sweden` },
      { entityUrn: `urn:li:fsd_company:${number % 4000}`, name: `Harbour Company ${number % 4000}` },
    ]
  })
  // These must equal the `entityUrn` of the connection entities above, because the elements are
  // references into `included`.
  const elements = numbers.map(number => `urn:li:fsd_connection:member-number-${number}`)
  const paging = { start, count: PAGE_SIZE, total: CONNECTIONS }
  // From the window comes one flat string, not the many pieces that JSON.stringify leaves.
  return Buffer.from(JSON.stringify({ data: { '*elements': elements, paging }, included })).toString()
}
