import { systemTime } from '@zenqo/contracts/time.ts'
import { useEffect } from 'react'
import { provisionExtensionSession } from './extension-session.ts'
import { useExtensionState } from './extension-state.tsx'
import { readyForUser } from './presence.ts'
import { keepProvisioned } from './provisioning/keep-provisioned.ts'

/** Keeps the browser extension, if there is one, signed in as this user. */
function useExtensionProvisioning(sessionUserId: string): void {
  const state = useExtensionState()
  // `state` is a new object only after a real change of the extension, which earns a fresh round of attempts.
  useEffect(() => {
    if (!state.present || state.outdated || readyForUser(state, sessionUserId)) return
    return keepProvisioned(() => provisionExtensionSession(sessionUserId, { presenceGraceMs: 0 }), systemTime)
  }, [sessionUserId, state])
}

export function ExtensionProvisioner({ userId }: { userId: string }) {
  useExtensionProvisioning(userId)
  return null
}
