import type { Time } from '@zenqo/contracts/time.ts'

const SECOND_MS = 1000
const PAUSE_MS = 900_000
const HOUR_MS = 3600 * SECOND_MS

/** What a request to LinkedIn is for. */
export type Read =
  | { lane: 'member' | 'connections' | 'companies' | 'user'; names: string[] }
  | { lane: 'first' | 'identity' | 'job'; names: string[] }

/** The least time from the start of one read of a lane to that of the next, for each profile in it. */
const GAPS_MS: Partial<Record<Read['lane'], (read: Read) => number>> = {
  connections: () => 3 * SECOND_MS,
  companies: () => 5 * SECOND_MS,
  first: () => 4 * SECOND_MS,
  identity: ({ names }) => names.length * 3 * SECOND_MS,
  job: () => 4 * SECOND_MS,
}

/**
 * Of the same person, company or page. The user, restarts and lost answers account for some; one broken route or page
 * must not add many. A failed job is tried again whenever the server wakes the device, which can be every 20 seconds.
 */
const MAX_READS_PER_HOUR: Record<Read['lane'], number> = {
  member: 50,
  connections: 80,
  companies: 80,
  first: 80,
  identity: 80,
  job: 200,
  user: Infinity,
}
/** Of the same person or company that LinkedIn has answered for. */
const MAX_ANSWERS_PER_HOUR = 10
/** Requests and page loads of any kind that LinkedIn has cut off since the application was started. */
const MAX_LOSSES_PER_HOUR = 20
/** Of any kind, since LinkedIn has answered the last one. */
const MAX_REFUSALS_PER_HOUR = 40
const MAX_CREDENTIALS_PER_HOUR = 10

/** Watches every request to LinkedIn and every report to the server, and notes what may never happen. */
export function createRules(time: Time) {
  const faults: string[] = []
  let sleptMs = 0
  /** Time as it passes for LinkedIn, also while the computer sleeps. */
  const elapsed = () => time.monotonic() + sleptMs
  /** When each thing was last asked for, as far as that lay within an hour. */
  const asked = new Map<string, number[]>()
  const earliest: Partial<Record<Read['lane'], number>> = {}
  const counts: Partial<Record<Read['lane'], number>> = {}
  const throttledAt = { 429: -Infinity, 999: -Infinity }
  let day = ''
  let readsToday = 0
  const recent: string[] = []
  const note = (fault: string) =>
    void faults.push(`${Math.round(time.monotonic() / 1000)} s: ${fault} (${recent.slice(-9).join(', ')})`)

  function countInHour(name: string) {
    const times = (asked.get(name) ?? []).filter(at => elapsed() - at < HOUR_MS)
    asked.set(name, [...times, elapsed()])
    return times.length + 1
  }

  /** A wrong clock begins a new day's budget, also while nothing is read. */
  function noteDay() {
    const today = new Date(time.now()).toISOString().slice(0, 10)
    if (today !== day) readsToday = 0
    day = today
  }

  return {
    faults,
    onClockChange: noteDay,
    counts,
    onRead(read: Read) {
      const { lane, names } = read
      const now = elapsed()
      counts[lane] = (counts[lane] ?? 0) + 1
      recent.push(`${(now / 1000).toFixed(1)} ${lane} ${names.length}`)
      const max = MAX_READS_PER_HOUR[lane]
      for (const name of names) {
        if (countInHour(name) === max + 1) note(`${name} is read more than ${max} times in an hour`)
      }
      if (lane === 'user') return
      const pausedMs = now - Math.max(throttledAt[429], throttledAt[999])
      if (pausedMs < PAUSE_MS) note(`${lane} reads ${pausedMs} ms after a throttled answer`)
      const early = (earliest[lane] ?? 0) - now
      if (early > 1) note(`${lane} reads ${early} ms early`)
      earliest[lane] = now + (GAPS_MS[lane]?.(read) ?? 0)

      noteDay()
      if (lane === 'connections') readsToday++
      if (lane === 'identity') readsToday += names.length
      if (readsToday > 800) note(`${readsToday} reads in a day`)
    },
    onRefused({ lane }: Read) {
      if (lane !== 'user' && countInHour('refused') === MAX_REFUSALS_PER_HOUR + 1)
        note('an account that LinkedIn refuses is read on')
    },
    onAnswered({ lane, names }: Read) {
      asked.delete('refused')
      if (lane === 'member' || lane === 'connections' || lane === 'user') return
      for (const name of names) {
        if (countInHour(`answer for ${name}`) === MAX_ANSWERS_PER_HOUR + 1) note(`${name} is known, and read again`)
      }
    },
    onThrottled(status: 429 | 999) {
      throttledAt[status] = elapsed()
    },
    onLost() {
      if (countInHour('lost') === MAX_LOSSES_PER_HOUR + 1)
        note('LinkedIn is tried without end while it answers nothing')
    },
    /** A user who restarts the application for want of an answer expects it to try again at once. */
    onStart: () => void asked.delete('lost'),
    onSleep: (ms: number) => void (sleptMs += ms),
    onCredentialRequest() {
      if (countInHour('credential') === MAX_CREDENTIALS_PER_HOUR + 1) note('credentials are requested without end')
    },
    /** The user has connected. */
    onConnected() {
      throttledAt[999] = -Infinity
    },
    onReportedFailure(name: string) {
      if (!asked.has(name)) note(`${name} is reported as failed, and was never asked for`)
    },
  }
}
export type Rules = ReturnType<typeof createRules>
