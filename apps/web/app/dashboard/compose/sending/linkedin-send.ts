import {
  handshake,
  type LinkedInSendDmDetail,
  type LinkedInSendDmResultDetail,
  type LinkedInSendErrorCode,
} from '@zenqo/contracts/extension-handshake.ts'
import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { onExtensionEvent, sendToExtension } from '../../../extension/events.ts'
import { awaitExtensionPresent } from '../../../extension/presence.ts'
import { waitFor } from '../../../extension/wait-for.ts'

const DEFAULT_TIMEOUT_MS = 15_000
/** After these the message may or may not have gone out. */
const AMBIGUOUS_CODES: ReadonlySet<unknown> = new Set<LinkedInSendErrorCode>([
  'extension-unresponsive',
  'network-error',
])

const ERROR_COPY: Record<LinkedInSendErrorCode, { title: string; body: string }> = {
  'sender-account-mismatch': {
    title: 'Different LinkedIn account',
    body: 'This Chrome is signed in to another LinkedIn account. Sign in to yours on the LinkedIn website and try again. Your draft is still here.',
  },
  'no-extension': {
    title: 'Zenqo extension not installed',
    body: 'Install the Zenqo Chrome extension to send LinkedIn messages.',
  },
  'extension-unresponsive': {
    title: 'Extension didn’t respond',
    body: 'Reload the Zenqo extension from Chrome’s extensions page, then refresh this tab and retry.',
  },
  'no-linkedin-session': {
    title: 'LinkedIn not signed in',
    body: 'Open the LinkedIn website in another tab and sign in, then retry.',
  },
  'session-expired': {
    title: 'LinkedIn session expired',
    body: 'Open LinkedIn and sign in again — your cookies expired.',
  },
  'rate-limited': { title: 'LinkedIn is rate-limiting us', body: 'Wait a minute and try again.' },
  'recipient-not-resolvable': {
    title: 'No LinkedIn profile linked',
    body: 'This recipient has no LinkedIn identity in Zenqo. Send via email instead.',
  },
  declined: {
    title: 'LinkedIn declined the send',
    body: 'You may need a connection or InMail credit to message this person.',
  },
  'malformed-request': {
    title: 'LinkedIn rejected the request',
    body: 'The send payload was malformed. Reload the extension and retry; if it persists, ping support.',
  },
  'self-context-unparseable': {
    title: 'Couldn’t read your LinkedIn session',
    body: 'Open LinkedIn in another tab, refresh once, then come back and retry.',
  },
  'network-error': { title: 'Could not reach LinkedIn', body: 'Check your connection and retry.' },
}

export const MAYBE_SENT = 'It may have been sent. Check LinkedIn first.'

/** What to tell the user of a message that was not sent, or perhaps was. */
export function linkedInFailure(code: LinkedInSendErrorCode | undefined): string {
  if (AMBIGUOUS_CODES.has(code)) return MAYBE_SENT
  const { title, body } = errorCopyForLinkedInSend(code)
  return `${title}: ${body}`
}

const errorCopyForLinkedInSend = (code: LinkedInSendErrorCode | undefined) =>
  ERROR_COPY[code && Object.hasOwn(ERROR_COPY, code) ? code : 'network-error']

/** Has the browser extension send a message from the user's own LinkedIn session. Never throws, never retries. */
export async function sendLinkedInDmViaExtension(
  { recipientEmail, recipientContactId, body }: Omit<LinkedInSendDmDetail, 'requestId'>,
  {
    presenceGraceMs,
    timeoutMs = DEFAULT_TIMEOUT_MS,
    time = systemTime,
  }: { presenceGraceMs?: number; timeoutMs?: number; time?: Time } = {},
): Promise<LinkedInSendDmResultDetail> {
  if (!(await awaitExtensionPresent(presenceGraceMs))) {
    const message = 'Zenqo extension is required to send LinkedIn messages.'
    return { requestId: 'noop', ok: false, errorCode: 'no-extension', message }
  }
  const requestId = crypto.randomUUID()
  const failure = (errorCode: LinkedInSendErrorCode, message: string) => ({ requestId, ok: false, errorCode, message })
  if (!recipientEmail && !recipientContactId)
    return failure('recipient-not-resolvable', 'No recipient email or contactId provided.')

  const fallback = failure(
    'extension-unresponsive',
    'The extension did not respond. Reload it from Chrome’s extensions page, then retry.',
  )
  const result = waitFor<LinkedInSendDmResultDetail>(
    settle =>
      onExtensionEvent(handshake.EVENT_LINKEDIN_SEND_DM_RESULT, detail => {
        if (detail.requestId === requestId)
          settle({ ...(detail as LinkedInSendDmResultDetail), ok: detail.ok === true })
      }),
    { time, timeoutMs, fallback },
  )
  sendToExtension(handshake.EVENT_LINKEDIN_SEND_DM, {
    requestId,
    ...(recipientEmail && { recipientEmail }),
    ...(recipientContactId && { recipientContactId }),
    body,
  })
  return result
}

export interface LinkedInOutcome {
  outcome: 'sent' | 'failed' | 'unknown'
  message?: string
  messageUrn?: string | undefined
}

/** Delivers an action of the assistant that the server has handed to the page. */
export async function executeLinkedInDm(action: string, params: Record<string, unknown>): Promise<LinkedInOutcome> {
  if (action !== 'send_dm') return { outcome: 'failed', message: 'This action can only be sent from another surface.' }
  const { contactId, body } = params
  if (typeof contactId !== 'string' || typeof body !== 'string' || !contactId || !body)
    return { outcome: 'failed', message: 'Missing recipient or message.' }
  const { ok, errorCode, messageUrn } = await sendLinkedInDmViaExtension({ recipientContactId: contactId, body })
  if (ok) return { outcome: 'sent', messageUrn }
  if (!AMBIGUOUS_CODES.has(errorCode)) return { outcome: 'failed', message: linkedInFailure(errorCode) }
  const message =
    "I couldn't confirm that send, so I won't retry it and risk a duplicate. If it didn't reach them, send it again from here."
  return { outcome: 'unknown', message }
}
