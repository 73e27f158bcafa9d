/*
 * Turns the raw answers of the sign-in endpoints into small unions that callers can switch on. A
 * parser looks at the status first: a failed one goes through parseError, a successful one through
 * the zod schema for that endpoint. A body that doesn't fit becomes the code 'failed', null or
 * false, depending on the parser, and never an exception. Details that the flow can do without
 * have a fallback, while a wrong value in a field that picks the next step rejects the whole body.
 */
import { z } from 'zod'

/**
 * The fallback also covers a missing field, zero and negative numbers: { error: 'locked' } alone
 * still parses, with 900 seconds to wait.
 */
const seconds = (fallback: number) => z.number().positive().catch(fallback)
const NamedError = z.discriminatedUnion('code', [
  z.object({ code: z.literal('invalid_phone') }),
  z.object({ code: z.literal('rate_limited'), retryAfterSeconds: seconds(60) }),
  z.object({ code: z.literal('locked'), retryAfterSeconds: seconds(900) }),
  z.object({ code: z.literal('wrong_code'), attemptsLeft: z.number().nullable().catch(null) }),
  z.object({ code: z.literal('expired') }),
  z.object({ code: z.literal('number_on_other_account') }),
])
export type SignInError = z.infer<typeof NamedError> | { code: 'unauthorized' | 'failed' }

/** Whether the user has an account that may come in, or one that waits for an invitation. */
export type InviteState = 'held' | 'in'

export type NumberAnswer =
  /** A code is on its way. */
  | { kind: 'code' }
  /** First the user has to text the assistant, by this link. */
  | { kind: 'text_qiro'; claimId: string; smsUrl: string }
  | { kind: 'error'; error: SignInError }

export type VerifyAnswer =
  | {
      kind: 'ok'
      /** "add_number": the account still needs a phone number. */
      next: 'in' | 'add_number'
      /** What the sign-in on this computer is completed with. */
      nonce: string | null
      inviteState: InviteState
      /** A link for texting the assistant. */
      textQiro: string | null
    }
  | { kind: 'error'; error: SignInError }

export interface SignInState {
  hasLiveBinding: boolean
  inviteState: InviteState
  textQiro: string | null
  numberRequired: boolean
}

/** What the server answered. Status 0: nothing came. */
export interface ServerAnswer {
  status: number
  body: unknown
}

/**
 * Lets no link of another scheme through. In Step a wrong link makes the whole answer 'failed',
 * since the user can't go on without it; in Verified and State it only becomes null.
 */
const smsLink = z.string().startsWith('sms:')
const inviteState = z.literal('held').or(z.literal('in')).catch('in')

/**
 * The body names its code `error`, but NamedError is discriminated by `code`, so the field is
 * renamed before the pipe. The details are spread first, so that a `code` among them can't replace
 * the name. An unknown name fails the pipe, which leaves the decision to the status.
 */
const Refusal = z
  .looseObject({ error: z.string() })
  .transform(({ error, ...details }) => ({ ...details, code: error }))
  .pipe(NamedError)
const REFUSAL_BY_STATUS: Readonly<Record<number, 'expired' | 'number_on_other_account' | 'unauthorized'>> = {
  401: 'unauthorized',
  409: 'number_on_other_account',
  410: 'expired',
}
const FAILED = { kind: 'error', error: { code: 'failed' } } as const

const Step = z.discriminatedUnion('step', [
  z.object({ step: z.literal('code') }),
  z.object({ step: z.literal('text_qiro'), claimId: z.string(), smsUrl: smsLink }),
])
const Verified = z.object({
  next: z.enum(['in', 'add_number']),
  nonce: z.string().nullable().catch(null),
  inviteState,
  textQiro: smsLink.nullable().catch(null),
})
const State = z.object({
  hasLiveBinding: z.boolean(),
  inviteState,
  textQiro: smsLink.nullable().catch(null),
  numberStep: z.unknown().optional(),
})

const isSuccess = ({ status }: ServerAnswer) => status >= 200 && status < 300

export function parseError({ status, body }: ServerAnswer): SignInError {
  // A refusal named in the body wins over the status. For example, 410 with { error: 'locked' }
  // gives 'locked', 410 without a readable body gives 'expired', and 500 or the status 0 of a lost
  // answer gives 'failed'.
  return Refusal.safeParse(body).data ?? { code: REFUSAL_BY_STATUS[status] ?? 'failed' }
}

export function parseNumberAnswer(answer: ServerAnswer): NumberAnswer {
  if (!isSuccess(answer)) return { kind: 'error', error: parseError(answer) }
  const step = Step.safeParse(answer.body).data
  if (step?.step === 'text_qiro') return { kind: 'text_qiro', claimId: step.claimId, smsUrl: step.smsUrl }
  return step ? { kind: 'code' } : FAILED
}

export function parseVerifyAnswer(answer: ServerAnswer): VerifyAnswer {
  if (!isSuccess(answer)) return { kind: 'error', error: parseError(answer) }
  const verified = Verified.safeParse(answer.body).data
  return verified ? { kind: 'ok', ...verified } : FAILED
}

/** Null when the answer is of no use. */
export function parseSignInState({ status, body }: ServerAnswer): SignInState | 'signed_out' | null {
  if (status === 401) return 'signed_out'
  const state = status === 200 ? State.safeParse(body).data : null
  if (!state) return null
  const { numberStep, ...known } = state
  // Only the exact text 'optional' lifts the requirement; a missing or unknown numberStep counts
  // as required.
  return { ...known, numberRequired: numberStep !== 'optional' }
}

export const hasTextLanded = ({ status, body }: ServerAnswer): boolean =>
  status === 200 && z.object({ textLanded: z.literal(true) }).safeParse(body).success
