import type { LinkedInReadiness } from '@zenqo/contracts/desktop/daemon-status.ts'
import type { LinkedInConnectResult } from '@zenqo/contracts/desktop/linkedin-connect.ts'
import { err, ok } from '@zenqo/contracts/result.ts'
import type { SessionPresence } from '../../linkedin/session/readiness.ts'
import type { SweepAdmission } from '../arming/sweep-admission.ts'

const CONNECT_TICK_MS = 2000
const CONNECT_LOGIN_TICKS = 150
const CONNECT_VALIDATION_ATTEMPTS = 4
const CONNECT_AMBIGUOUS_RETRY_TICKS = 5
const CONNECT_LATE_RETRY_TICKS = 45
/** Attempts that only a changed session may use. */
const CONNECT_TRANSITION_RESERVE = 1

interface ConnectRunDeps {
  credentials(): Promise<SessionPresence>
  probeReadiness(): Promise<LinkedInReadiness>
  /** Whether LinkedIn has throttled requests lately, and only time will change that. */
  isRateLimited(): Promise<boolean>
  onReadiness(verdict: LinkedInReadiness, fingerprint: string): void
  showHost(): void
  hideHost(): void
  /** Shown or minimised. */
  isHostOpen(): boolean
  /** Whether the window shows a page of LinkedIn other than a sign-in or security check. */
  isPastCheckpoint(): boolean
  /** The session is proven; the sweep is armed next. */
  onSignedIn(): Promise<void>
  armSweep(): SweepAdmission
  sleep(ms: number): Promise<void>
  log(line: string): void
}

/** Waits for the user to sign in, watching the cookie for free and asking LinkedIn four times at most. */
export async function runLinkedInConnect(deps: ConnectRunDeps): Promise<LinkedInConnectResult> {
  const { log } = deps
  let validations = 0
  let validated: string | null = null
  /** The tick since which the verdict has been "unknown". */
  let ambiguousSince: number | null = null
  /** The fingerprints whose early retry is spent. */
  const retriedSoon = new Set<string>()
  // What the window showed at the last tick that found a session.
  let wasDismissed = false
  let wasPastCheckpoint = true
  let isLateRetrySpent = false
  let isRateLimited = false

  async function validate(fingerprint: string, tick: number): Promise<boolean> {
    validations++
    validated = fingerprint
    const verdict = await deps.probeReadiness()
    isRateLimited = verdict === 'unknown' && (await deps.isRateLimited())
    // A throttled probe says nothing about the session, so what is known of it stays.
    if (!isRateLimited) deps.onReadiness(verdict, fingerprint)
    ambiguousSince = verdict === 'unknown' ? (ambiguousSince ?? tick) : null
    return verdict === 'ready'
  }

  /**
   * Uses up a retry if one is due. Passing a security check changes no cookie, so an ambiguous session is probed again:
   * once soon, once late.
   */
  function takeRetry(fingerprint: string, tick: number): boolean {
    const retries = retriedSoon.size + Number(isLateRetrySpent)
    if (ambiguousSince === null || retries >= CONNECT_VALIDATION_ATTEMPTS - CONNECT_TRANSITION_RESERVE) return false
    const isSoonDue = tick - ambiguousSince >= CONNECT_AMBIGUOUS_RETRY_TICKS && !retriedSoon.has(fingerprint)
    const isLateDue = tick >= CONNECT_LATE_RETRY_TICKS && !isLateRetrySpent
    if (isSoonDue) retriedSoon.add(fingerprint)
    else if (isLateDue) isLateRetrySpent = true
    return isSoonDue || isLateDue
  }

  async function finish(alreadyLive: boolean): Promise<LinkedInConnectResult> {
    await deps.onSignedIn()
    const admission = deps.armSweep()
    if (!admission.ok) {
      log(`[connect] session ${alreadyLive ? 'live' : 'validated'} but sweep refused (${admission.error.kind})`)
      return admission
    }
    log(`[connect] session ${alreadyLive ? 'already live' : 'validated'} — sweep ${admission.data.kind}`)
    return ok({ alreadyLive, admission: admission.data.kind })
  }

  // Another probe or sign-in could make LinkedIn throttle for longer.
  if (await deps.isRateLimited()) return err({ kind: 'throttled' })
  const initial = await deps.credentials()
  if (initial.kind === 'present' && (await validate(initial.fingerprint, -1))) return finish(true)
  if (!isRateLimited) {
    deps.showHost()
    log('[connect] LinkedIn host shown — waiting for sign-in')
  }

  for (let tick = 0; tick < CONNECT_LOGIN_TICKS; tick++) {
    if (isRateLimited || validations >= CONNECT_VALIDATION_ATTEMPTS) break
    await deps.sleep(CONNECT_TICK_MS)
    const presence = await deps.credentials()
    if (presence.kind === 'unavailable') continue
    const isDismissed = !deps.isHostOpen()
    if (presence.kind === 'present') {
      const { fingerprint } = presence
      const isPastCheckpoint = deps.isPastCheckpoint()
      const hasPassedCheckpoint = ambiguousSince !== null && isPastCheckpoint && !wasPastCheckpoint
      // A user who closes the window may have signed in there, so that is worth a last probe.
      const hasJustClosed = isDismissed && !wasDismissed
      const isDue = fingerprint !== validated || hasJustClosed || takeRetry(fingerprint, tick) || hasPassedCheckpoint
      wasDismissed = isDismissed
      wasPastCheckpoint = isPastCheckpoint
      if (isDue && (await validate(fingerprint, tick))) {
        deps.hideHost()
        return finish(false)
      }
    }
    // A session in doubt still has its retries.
    if (isDismissed && (presence.kind === 'absent' || ambiguousSince === null)) {
      log('[connect] host dismissed before sign-in')
      break
    }
  }
  log(`[connect] gave up after ${validations} validation attempt(s)`)
  if (isRateLimited) return err({ kind: 'throttled' })
  return err({ kind: validations === 0 ? 'abandoned' : 'unverified' })
}
