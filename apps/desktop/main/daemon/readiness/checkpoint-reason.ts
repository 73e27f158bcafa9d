import type { CheckpointReason } from '@zenqo/contracts/desktop/daemon-status.ts'

export const CHECKPOINT_DETAIL: Record<CheckpointReason, string> = {
  challenge: 'LinkedIn asked for a security check',
  authwall: 'LinkedIn signed this Mac out',
  'login-required': 'LinkedIn needs you to sign in again',
  'session-expired': 'Your LinkedIn session expired',
  unknown: 'LinkedIn stopped answering',
}

/** The engine reports "reauth:REASON", "linkedin:URL" or "voyager-STATUS". The first match holds. */
const RULES: [RegExp, CheckpointReason][] = [
  [/^(reauth:expired|voyager-401)$/, 'session-expired'],
  [/^reauth:never-connected$/, 'login-required'],
  [/^voyager-999$|^linkedin:.*\/checkpoint\//, 'challenge'],
  [/^linkedin:.*\/authwall/, 'authwall'],
  [/^linkedin:.*\/login/, 'login-required'],
]

export function classifyCheckpointReason(raw: string): CheckpointReason {
  return RULES.find(([pattern]) => pattern.test(raw))?.[1] ?? 'unknown'
}
