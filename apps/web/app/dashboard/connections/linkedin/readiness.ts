import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'
import type { DaemonStatusSnapshot } from '@zenqo/contracts/desktop/daemon-status.ts'
import { handshake } from '@zenqo/contracts/extension-handshake.ts'
import { systemTime, type Stop, type Timer } from '@zenqo/contracts/time.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { useEffect, useState } from 'react'
import { onExtensionEvent, sendToExtension } from '../../../extension/events.ts'
import { useExtensionState } from '../../../extension/extension-state.tsx'
import type { ConnectionsStore } from '../store/create-store.ts'

export const EXTENSION_SILENCE_MS = 22_000

/** Whether this device has a LinkedIn session. "signin": LinkedIn is reachable, but signed out. */
type Readiness = 'checking' | 'ready' | 'signin' | 'unavailable'
type Report = (readiness: Readiness) => void

function nativeReadiness({ linkedinSessionReady, sessionCheck }: DaemonStatusSnapshot): Readiness {
  if (linkedinSessionReady === 'ready') return 'ready'
  if (linkedinSessionReady === 'not-ready') return 'signin'
  return sessionCheck === 'checking' ? 'checking' : 'unavailable'
}

/** Also tells the store when capture runs again on the Mac, and when the extension stops answering. */
export function useLinkedInReadiness(store: ConnectionsStore): Readiness {
  const [readiness, setReadiness] = useState<Readiness>('checking')
  const { present } = useExtensionState()
  const bridge = globalThis.zenqoDesktop
  useLifetimeEffect(() => bridge && followHost(bridge, store, setReadiness), [store])
  useEffect(() => {
    if (bridge || !present) return
    return followExtension(store, setReadiness)
  }, [bridge, present, store])
  return bridge || present ? readiness : 'unavailable'
}

function followHost(bridge: ZenqoDesktop, store: ConnectionsStore, report: Report): Stop {
  let isLive = true
  function apply(status: DaemonStatusSnapshot | null) {
    if (!isLive) return
    report(status ? nativeReadiness(status) : 'unavailable')
    if (status?.captureArmed) store.setCaptureFailure(null)
  }
  bridge.getDesktopStatus().then(apply, () => apply(null))
  const unsubscribe = bridge.onDesktopStatus(apply)
  return () => {
    isLive = false
    unsubscribe()
  }
}

function followExtension(store: ConnectionsStore, report: Report): Stop {
  let silence: Timer | undefined
  function check() {
    silence?.cancel()
    silence = systemTime.after(EXTENSION_SILENCE_MS, () => {
      report('unavailable')
      store.setExtensionSilent(true)
    })
    sendToExtension(handshake.EVENT_CHECK_LINKEDIN_AUTH)
  }
  const stopListening = onExtensionEvent(handshake.EVENT_LINKEDIN_AUTH_RESULT, ({ loggedIn, unavailable }) => {
    silence?.cancel()
    if (loggedIn === true) report('ready')
    else report(loggedIn === false && !unavailable ? 'signin' : 'unavailable')
  })
  window.addEventListener('focus', check)
  window.addEventListener('online', check)
  check()
  return () => {
    silence?.cancel()
    stopListening()
    window.removeEventListener('focus', check)
    window.removeEventListener('online', check)
  }
}
