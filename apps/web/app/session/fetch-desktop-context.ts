/*
 * Turns an access token into one verdict on the session: active, onboarding, rejected or
 * unavailable. Reading the token and asking the server race against a timer, and a failed or
 * unreadable answer counts as unavailable. Only a missing token or an explicit refusal gives
 * rejected, which a resumed account deletion needs before it goes on.
 */
import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { onboardingContextSchema, shellContextSchema } from '@zenqo/contracts/session/shell-context.ts'
import { sleep, systemTime, type Time } from '@zenqo/contracts/time.ts'
import { z } from 'zod'
import { readSession } from './identity/auth-client.ts'
import type { Resolution } from './admission-state.ts'

const CONTEXT_URL = `${API_ORIGIN}/api/auth/native-context?admission=desktop`
const TIMEOUT_MS = 8000
const UNAVAILABLE: Resolution = { kind: 'unavailable' }

const Rejected = z.object({ code: z.literal('session_rejected') })
const OnboardingRequired = z.object({ code: z.literal('onboarding_required'), context: onboardingContextSchema })

/** Asks the server whether the session may open the dashboard. Never rejects, and takes no longer than the timeout. */
export async function fetchDesktopContext(
  signal: AbortSignal,
  { time = systemTime, readToken = readAccessToken }: { time?: Time; readToken?: () => Promise<string | null> } = {},
): Promise<Resolution> {
  const controller = new AbortController()
  const asking = AbortSignal.any([signal, controller.signal])
  // Both outcomes resolve, so the caller's signal can end the wait sooner: a resumed sign-out
  // passes 3000 ms, well before these 8000.
  const outOfTime = sleep(time, TIMEOUT_MS, asking).then(
    () => UNAVAILABLE,
    () => UNAVAILABLE,
  )
  const answer = await Promise.race([ask(asking, readToken).catch(() => UNAVAILABLE), outOfTime])
  // Stops whichever lost, the timer or a request still under way.
  controller.abort()
  return answer
}

async function ask(signal: AbortSignal, readToken: () => Promise<string | null>): Promise<Resolution> {
  const token = await readToken()
  // The token read doesn't get the signal, so it can finish too late; no request goes out then.
  if (signal.aborted) return UNAVAILABLE
  if (token === null) return { kind: 'rejected' }
  const headers = { accept: 'application/json', authorization: `Bearer ${token}` }
  const response = await fetch(CONTEXT_URL, { headers, signal })
  return readAnswer(response, await response.json())
}

function readAnswer({ ok, status }: Response, body: unknown): Resolution {
  if (ok) return { kind: 'active', context: shellContextSchema.parse(body) }
  // A 401 without this code falls through to unavailable.
  if (status === 401 && Rejected.safeParse(body).success) return { kind: 'rejected' }
  if (status === 403) return { kind: 'onboarding', context: OnboardingRequired.parse(body).context }
  return UNAVAILABLE
}

const readAccessToken = async () => (await readSession())?.access_token ?? null
