export interface SendFailure {
  ok: false
  message: string
  /** False when delivery may have begun, so that another try could send the message twice. */
  retrySafe: boolean
}

/** `scheduledEmailId`: the server has queued the mail, and can still fail to deliver it. */
export type SendResult = { ok: true; scheduledEmailId?: string } | SendFailure

export const SERVER_UNREACHABLE = 'Could not reach the server. Your draft is still here.'

export const refused = (message: string): SendFailure => ({ ok: false, message, retrySafe: true })
export const uncertain = (message: string): SendFailure => ({ ok: false, message, retrySafe: false })
