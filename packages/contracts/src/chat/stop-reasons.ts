/** Why a turn ended before the assistant finished. The server, the host and the page share this list. */
export const CHAT_TURN_STOP_REASONS = [
  'busy',
  'changed_elsewhere',
  'daily_limit',
  'too_fast',
  'linkedin_sign_in',
  'linkedin_account_changed',
  'linkedin_throttled',
  'device_unreachable',
  'timed_out',
  'stopped',
  'signed_out',
  'failed',
] as const
export type ChatTurnStopReason = (typeof CHAT_TURN_STOP_REASONS)[number]

export const CHAT_TURN_STOP_REASON_SET: ReadonlySet<unknown> = new Set(CHAT_TURN_STOP_REASONS)

export const CHAT_TURN_STOP_COPY: Record<ChatTurnStopReason, string> = {
  busy: 'Qiro is still answering your last message here. Wait for it to finish, then ask again.',
  changed_elsewhere: 'This conversation changed in another window or on another device. Reload to see the latest.',
  daily_limit: "You've reached today's limit for Qiro. It resets tomorrow.",
  too_fast: "You're sending messages faster than Qiro can take them. Wait a minute, then ask again.",
  linkedin_sign_in: 'LinkedIn needs you to sign in again on this device. Sign in to LinkedIn, then ask again.',
  linkedin_account_changed:
    'A different LinkedIn account is signed in on this device than when this search started. Ask again to search with it.',
  linkedin_throttled: 'LinkedIn asked Qiro to slow down. Try again in a few minutes.',
  device_unreachable: 'The device doing this search stopped responding. Keep it open and online, then ask again.',
  timed_out: 'This took too long, so Qiro stopped. Ask again.',
  stopped: 'You stopped this answer.',
  signed_out: "You're signed out of Zenqo. Sign in, then ask again.",
  failed: "Qiro couldn't finish this answer. Ask again.",
}

export function chatTurnStopReasonOf(value: unknown): ChatTurnStopReason | null {
  return CHAT_TURN_STOP_REASON_SET.has(value) ? (value as ChatTurnStopReason) : null
}
