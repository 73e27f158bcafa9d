import type { OnboardingMailProvider } from '@zenqo/contracts/onboarding/providers.ts'
import type { Stop } from '@zenqo/contracts/time.ts'
import { storedText } from '../../../window/stored-text.ts'

// What a window remembers while the user signs in to a provider somewhere else.

const PENDING_KEY = 'zenqo.connect.pending'
const PENDING_KINDS = ['gmail', 'outlook', 'notion', 'slack', 'granola'] as const
type PendingKind = (typeof PENDING_KINDS)[number]

const marker = storedText('sessionStorage', PENDING_KEY)

/** Notes which kind is being connected, since the result parameters don't say. */
export const writePending = (kind: PendingKind) => void marker.write(kind)

/** Reading removes the marker. */
export function readPending(): PendingKind | null {
  const stored = marker.take()
  return PENDING_KINDS.find(kind => kind === stored) ?? null
}

/** Where a mailbox's sign-in is to end. One for each provider, since both can be under way. */
export const returnAddress = (provider: OnboardingMailProvider) =>
  storedText('sessionStorage', `zenqo.connect.next.${provider}`)

const listeners = new Set<() => void>()

/** The page doesn't reload after a sign-in on the Mac, so views that wait for one must close themselves. */
export function onMailSignInEnded(listener: () => void): Stop {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function notifyMailSignInEnded(): void {
  for (const listener of listeners) listener()
}
