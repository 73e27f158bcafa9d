/*
 * Turns the outcomes of a sign-in into the one line shown to the user, with a kind, a text and a
 * tone. Server errors come in through errorMessage and the query of the page's address through
 * entryMessage; both end in message, which looks the kind up in one table and appends a detail.
 * Nothing here keeps state. The kind travels with the text because the reducer later decides by it
 * whether the line outlives an edit or the end of a lock.
 */
import type { SignInError } from './sign-in-answers.ts'

// The one line that a sign-in shows when something is not as it should be.

export interface Message {
  kind: MessageKind
  text: string
  tone: 'red' | 'amber'
}

export type MessageKind =
  | 'wrong'
  | 'invalid_phone'
  | 'rate_limited'
  | 'locked'
  | 'expired'
  | 'other_account'
  | 'signed_out'
  | 'remote_logout'
  | 'data_kept'
  | 'provider'
  | 'failed'

export const WRONG = "That code doesn't match. Check Qiro's last text."
/**
 * Counts without an entry give undefined, so the empty default detail of message applies and the
 * text stands alone.
 */
const TRIES_LEFT: Readonly<Record<number, string>> = { 1: ' 1 try left.', 2: ' 2 tries left.' }
const DATA_KEPT = 'Your data is still on this Mac.'

const MESSAGES: Record<MessageKind, [tone: Message['tone'], text: string]> = {
  wrong: ['red', WRONG],
  invalid_phone: ['red', "That number doesn't look right. Include your country code."],
  rate_limited: ['amber', 'Too many tries for now.'],
  locked: ['red', 'Too many wrong codes.'],
  expired: ['amber', 'That code has expired. Send a new code.'],
  other_account: ['red', 'That number is on another account. Sign in with it.'],
  signed_out: ['amber', 'Your session ended. Sign in again.'],
  remote_logout: ['amber', "You're signed out here. We couldn't confirm it on the server."],
  data_kept: ['amber', DATA_KEPT],
  provider: ['red', "We couldn't sign you in just then. Try again."],
  failed: ['red', 'Something went wrong. Try again.'],
}

export function message(kind: MessageKind, detail = ''): Message {
  const [tone, text] = MESSAGES[kind]
  return { kind, text: text + detail, tone }
}

export function errorMessage(error: SignInError): Message {
  switch (error.code) {
    case 'rate_limited':
    case 'locked':
      return message(error.code, ` ${waitText(error.retryAfterSeconds)}`)
    case 'wrong_code':
      return message('wrong', TRIES_LEFT[error.attemptsLeft ?? 0])
    case 'number_on_other_account':
      return message('other_account')
    case 'unauthorized':
      return message('signed_out')
    // The codes left here double as message kinds. A new error code needs a kind of the same name,
    // or a case above, to compile.
    default:
      return message(error.code)
  }
}

function waitText(seconds: number): string {
  // Rounded up, so that nobody is sent back too early: 61 seconds give 2 minutes, and 0 counts as
  // one second and gives "a minute".
  const minutes = Math.ceil(Math.max(seconds, 1) / 60)
  return minutes <= 1 ? 'Try again in a minute.' : `Try again in ${minutes} minutes.`
}

/** The notice that a new sign-in shows first, from the address that the last sign-out left. */
export function entryMessage(query: URLSearchParams): Message | null {
  const isKept = query.get('local_cleanup') === 'preserved'
  // A provider's error outranks an unconfirmed sign-out. Kept data is appended to either, and is a
  // message of its own when there is neither.
  const first = query.get('error') ? 'provider' : query.get('remote_logout') === 'unconfirmed' ? 'remote_logout' : null
  if (first) return message(first, isKept ? ` ${DATA_KEPT}` : '')
  return isKept ? message('data_kept') : null
}
