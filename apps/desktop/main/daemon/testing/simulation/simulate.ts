import { createFakeTime, type FakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { createFakeShell } from '../../../../platform/testing/fake-shell.ts'
import { createMemoryStore, type KeyValueStore } from '../../../shell/storage/key-value-store.ts'
import { composeDaemon } from '../compose-daemon.ts'
import { type Chance, createChance } from './chance.ts'
import { createLinkedIn, LINKEDIN_TROUBLES, type LinkedInTrouble, PAGE_FAULTS, PAGES } from './linkedin.ts'
import { createRules, type Rules } from './rules.ts'
import { createServer, ROUTE_FAULTS, ROUTES, SERVER_TROUBLES } from './server.ts'

const MINUTE_MS = 60_000
const LANES = ['connections', 'first', 'identity', 'companies', 'job'] as const
const HOUR_MS = 60 * MINUTE_MS
const DAY_MS = 24 * HOUR_MS

/** The application from a start to its end, which can come at any moment. */
function startLife(
  store: KeyValueStore,
  time: FakeTime,
  { transport }: Pick<ReturnType<typeof createServer>, 'transport'>,
  rules: Rules,
) {
  let hasEnded = false
  const never = new Promise<never>(() => {})
  const guard =
    <Arguments extends unknown[], Value>(call: (...values: Arguments) => Promise<Value>) =>
    (...values: Arguments) =>
      hasEnded ? never : call(...values)
  const shell = createFakeShell()
  /** As the page does, which gets one at once. */
  function renewCredential() {
    if (hasEnded) return
    rules.onCredentialRequest()
    composed.provision(`renewed at ${time.monotonic()}`)
    void composed.daemon.credentialProvisioned()
  }
  const composed = composeDaemon({
    shell,
    time,
    store: { get: guard(store.get), set: guard(store.set), remove: guard(store.remove) },
    transport: { request: guard(transport.request) },
    requestReprovision: renewCredential,
    repeatReprovisionRequest: renewCredential,
  })
  composed.site.signIn()
  composed.daemon.start()
  return {
    ...composed,
    shell,
    end() {
      composed.daemon.stop()
      composed.site.answer = () => null
      hasEnded = true
    },
  }
}

/** Hours of the real daemon and engine with a server, a LinkedIn, a clock and a user who do as they like. */
export async function simulate(seed: number, hours: number) {
  const chance: Chance = createChance(seed)
  const time = createFakeTime(undefined, nextTurn)
  const rules = createRules(time)
  const server = createServer({ time, chance, rules })
  const linkedIn = createLinkedIn({ time, chance, rules, isConnecting: () => isConnecting })
  const store = createMemoryStore()
  let clockErrorMs = 0
  let isConnecting = false
  let life = begin()
  const past: string[] = []

  function begin() {
    rules.onStart()
    const begun = startLife(store, time, server, rules)
    begun.site.answer = linkedIn.answer
    const { load } = begun.window
    begun.window.load = url => linkedIn.load().then(() => load(url))
    return begun
  }
  function setClock(errorMs: number) {
    time.jump(errorMs - clockErrorMs)
    clockErrorMs = errorMs
    rules.onClockChange()
  }
  function sleep(ms: number) {
    time.jump(ms)
    rules.onSleep(ms)
    life.shell.system.onResume.fire()
    life.shell.system.onUnlockScreen.fire()
  }
  async function connect() {
    isConnecting = true
    await life.daemon.connectLinkedIn()
    isConnecting = false
  }
  const events: Record<string, () => unknown> = {
    'LinkedIn changes'() {
      const troubles = Object.keys(LINKEDIN_TROUBLES) as LinkedInTrouble[]
      linkedIn.trouble = linkedIn.trouble ? null : chance.pick(troubles)
      if (linkedIn.trouble === 'cuts the page off') {
        life.window.content.onProcessGone.fire({ reason: 'crashed', exitCode: 1 })
      }
    },
    'the server changes': () => (server.trouble = server.trouble ? null : chance.pick(SERVER_TROUBLES)),
    'one route breaks'() {
      if (server.brokenRoute) return
      server.brokenRoute = { route: chance.pick(ROUTES), fault: chance.pick(ROUTE_FAULTS) }
      time.after(chance.between(1, 6) * HOUR_MS, () => (server.brokenRoute = null))
    },
    'one page breaks'() {
      if (linkedIn.brokenPage) return
      linkedIn.brokenPage = { page: chance.pick(PAGES), fault: chance.pick(PAGE_FAULTS) }
      time.after(chance.between(1, 6) * HOUR_MS, () => (linkedIn.brokenPage = null))
    },
    'the clock is wrong'() {
      if (clockErrorMs) return setClock(0)
      setClock(chance.pick([20 * MINUTE_MS, 2 * DAY_MS, 30 * DAY_MS, -20 * MINUTE_MS, -2 * DAY_MS]))
    },
    'the computer sleeps'() {
      sleep(chance.between(0, 600) * MINUTE_MS)
    },
    'the user connects': () => void connect(),
    'the user syncs': () => void life.daemon.refreshNow(),
    'the user asks Qiro'() {
      const url = 'https://www.linkedin.com/voyager/api/identity/dash/profiles?memberIdentity=user'
      const { engine } = life
      const read = engine.runWithForegroundProviderLease(signal =>
        engine.localToolHttp.fetch({ url, method: 'GET', headers: {}, timeoutMs: 20_000, signal }),
      )
      // Qiro says that the page did not load.
      read.catch(() => {})
    },
    'the application restarts'() {
      life.end()
      linkedIn.restarts++
      isConnecting = false
      life = begin()
    },
  }

  while (time.monotonic() < hours * 60 * MINUTE_MS) {
    await time.advance(chance.between(0, 30) * MINUTE_MS)
    const name = chance.pick(Object.keys(events))
    events[name]!()
    const at = Math.round(time.monotonic() / 1000)
    const broken = JSON.stringify([linkedIn.brokenPage, server.brokenRoute])
    past.push(
      `${at} s: ${name}; LinkedIn ${linkedIn.trouble ?? 'is well'}, the server ${server.trouble ?? 'too'}; ${broken}`,
    )
  }
  // Whatever has happened: once all is well, the user has connected and a new day has come, every lane goes on.
  linkedIn.trouble = null
  server.trouble = null
  linkedIn.brokenPage = null
  server.brokenRoute = null
  setClock(0)
  await time.advance(20 * MINUTE_MS)
  if (life.daemon.status.get().linkedinSessionReady !== 'ready') void connect()
  // A clock that was two days ahead has spent reads of those days.
  sleep(3 * DAY_MS)
  const before = { ...rules.counts }
  await time.advance(180 * MINUTE_MS)
  const resting = LANES.filter(lane => (rules.counts[lane] ?? 0) <= (before[lane] ?? 0))
  return { faults: [...rules.faults, ...resting.map(lane => `${lane} does not go on`)], events: past }
}
