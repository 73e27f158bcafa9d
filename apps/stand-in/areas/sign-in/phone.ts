/*
 * Gives out one-time codes for phone numbers and trades a right one for a nonce or for a linked
 * number. A request either sends a code at once or opens a claim, whose code is sent when the
 * claim is polled after the text has landed. Codes, claims and locks live in memory for as long as
 * the routes do, under normalised numbers, and time is compared when a request comes in, so no
 * timers run.
 */
import { randomInt, randomUUID } from 'node:crypto'
import { z } from 'zod'
import type { Routes } from '../../http/routes.ts'
import type { Owner } from '../../sample/world/owner.ts'
import type { Sessions } from '../../sessions/sessions.ts'
import type { SignInControl } from './sign-in-control.ts'

/** How long the user's text takes. */
const TEXT_LANDS_AFTER_MS = 5000
const CODE_LIFETIME_MS = 10 * 60_000
const MAX_TRIES = 3
const LOCK_MS = 15 * 60_000
/**
 * Counts the plus sign too, as normalising keeps it: '+123456' is just long enough.
 */
const SHORTEST_PHONE = 7

const GivenNumber = z.object({ phone: z.string() })
const Verification = z.object({ phone: z.string(), code: z.string() })

interface SentCode {
  code: string
  expiresAt: number
  triesLeft: number
}

/**
 * Sign-in by phone. The code that a phone would get is printed. Who gives a number that ends in 0 has to text first.
 */
export function phoneRoutes(
  owner: Owner,
  sessions: Sessions,
  control: SignInControl,
  onNumberAdded: (phone: string) => void,
): Routes {
  // The codes that still count. An entry goes when it is used or its tries run out, while
  // `control.codes` keeps the last code for reading.
  const codes = new Map<string, SentCode>()
  const claims = new Map<string, { phone: string; landsAt: number }>()
  const lockedUntil = new Map<string, number>()
  const textQiro = textQiroLink(owner)

  function sendCode(phone: string) {
    // Padding keeps leading zeros: 42 becomes '000042'.
    const code = String(randomInt(1_000_000)).padStart(6, '0')
    // Replaces an earlier code of this number, with a new lifetime and all three tries.
    codes.set(phone, { code, expiresAt: Date.now() + CODE_LIFETIME_MS, triesLeft: MAX_TRIES })
    control.codes.set(phone, code)
    console.log(`The code for ${phone} is ${code}`)
  }

  function refuseLocked(phone: string) {
    const leftMs = (lockedUntil.get(phone) ?? 0) - Date.now()
    // Rounded up, so that a lock with 1 ms left reports 1 second and not 0. A lock that is over
    // stays in the map without effect.
    return leftMs > 0 ? refuse('locked', 429, { retryAfterSeconds: Math.ceil(leftMs / 1000) }) : null
  }

  async function takeNumber(request: Request) {
    const { phone } = normalise(GivenNumber.parse(await request.json()))
    if (phone.length < SHORTEST_PHONE) return refuse('invalid_phone', 422)
    const locked = refuseLocked(phone)
    if (locked) return locked
    // A landed claim goes on counting, so the number gets its code directly when it is given
    // again.
    const hasTexted = [...claims.values()].some(claim => claim.phone === phone && claim.landsAt <= Date.now())
    if (phone.endsWith('0') && !hasTexted) {
      const claimId = randomUUID()
      claims.set(claimId, { phone, landsAt: Date.now() + TEXT_LANDS_AFTER_MS })
      return Response.json({ step: 'text_qiro', claimId, smsUrl: textQiro })
    }
    sendCode(phone)
    return Response.json({ step: 'code' })
  }

  /** Returns why the code doesn't count, or null when it does. */
  async function refuseCode(request: Request) {
    const { phone, code } = normalise(Verification.parse(await request.json()))
    const sent = codes.get(phone)
    // The lock is looked at first, because locking removes the code and would otherwise show up as
    // 'expired'.
    if (!sent || sent.expiresAt < Date.now()) return refuseLocked(phone) ?? refuse('expired', 410)
    if (sent.code === code) {
      codes.delete(phone)
      return null
    }
    // The tries go 3, 2, 1, 0. The first two wrong codes report 2 and 1 left, and the third drops
    // the code and locks the number.
    sent.triesLeft -= 1
    if (sent.triesLeft > 0) return refuse('wrong_code', 422, { attemptsLeft: sent.triesLeft })
    codes.delete(phone)
    lockedUntil.set(phone, Date.now() + LOCK_MS)
    // The lock was set just above, so this yields the refusal with the seconds left.
    return refuseLocked(phone)
  }

  // Gives null for a signed-in caller, so that `??` goes on to the next step only then.
  const needAccount = (request: Request) => (sessions.accountOf(request) ? null : refuse('unauthorized', 401))

  return {
    'POST /api/sign-in/number': ({ request }) => takeNumber(request),
    'POST /api/sign-in/add-number': ({ request }) => needAccount(request) ?? takeNumber(request),
    'POST /api/sign-in/verify': async ({ request }) =>
      (await refuseCode(request)) ??
      Response.json({ next: 'in', nonce: sessions.createNonce(), inviteState: 'in', textQiro }),
    'POST /api/sign-in/add-number/verify': async ({ request }) => {
      // A body can be read only once, so the check reads a copy and leaves the original for the
      // number below.
      const refusal = needAccount(request) ?? (await refuseCode(request.clone()))
      if (refusal) return refusal
      onNumberAdded(normalise(GivenNumber.parse(await request.json())).phone)
      return Response.json({ next: 'in', inviteState: 'in', textQiro })
    },
    'GET /api/sign-in/claims/:id': ({ parameters: { id = '' } }) => {
      const claim = claims.get(id)
      const textLanded = claim !== undefined && claim.landsAt <= Date.now()
      // Polling is what sends the code. The check for a present one keeps repeated polls from
      // replacing it.
      if (textLanded && !codes.has(claim.phone)) sendCode(claim.phone)
      return Response.json({ textLanded })
    },
    'GET /api/sign-in/region': () => Response.json({ region: owner.place.countryCode }),
  }
}

export const textQiroLink = (owner: Owner) =>
  `sms:${owner.phone.replace(/[^+\d]/g, '')}&body=${encodeURIComponent('Hey Qiro!')}`

/**
 * Keeps digits and plus signs, so that '+44 7400 123450' and '+447400123450' share one code and
 * one lock.
 */
const normalise = <Given extends { phone: string }>(given: Given): Given => ({
  ...given,
  phone: given.phone.replace(/[^+\d]/g, ''),
})

const refuse = (error: string, status: number, details = {}) => Response.json({ error, ...details }, { status })
