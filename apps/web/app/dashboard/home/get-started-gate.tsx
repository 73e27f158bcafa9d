import type { FirstRunSignInState } from '@zenqo/contracts/settings/sign-in-state.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { pageStorage, readText, writeText } from '@zenqo/ui/appearance/page-storage.ts'
import { lazy, Suspense, useEffect, useEffectEvent, useState } from 'react'
import { fetchSignInState, FIRST_RUN_PATH, macWelcomeDue, routeAfterSignIn } from '../connections/first-run.ts'
import { useLocalRouter } from '../navigation/router.ts'

const SignInLayer = lazy(async () => ({ default: (await import('../../sign-in/layer/sign-in-layer.tsx')).SignInLayer }))

const ASKED_KEY = 'zenqo:get-started-opened:'
const WELCOMED_KEY = 'zenqo:mac-welcomed:'

function windowStorage() {
  try {
    return sessionStorage
  } catch {
    return null
  }
}

/** True once for each user of this device. Without a storage never, or the welcome would return at every start. */
const claimWelcome = (userId: string) =>
  readText(pageStorage(), WELCOMED_KEY + userId) === null && writeText(pageStorage(), WELCOMED_KEY + userId, '1')

/** Sends a user who has not finished getting started to the first-run page, once in a window's session. */
export function GetStartedGate() {
  const userId = useDashboardScope()?.userId
  const { replace } = useLocalRouter()
  const [isWelcoming, setWelcoming] = useState(false)

  const handleState = useEffectEvent((user: string, state: FirstRunSignInState) => {
    writeText(windowStorage(), ASKED_KEY + user, '1')
    if (routeAfterSignIn(state) !== 'get_started') return
    if (globalThis.zenqoDesktop && macWelcomeDue(state) && claimWelcome(user)) setWelcoming(true)
    else replace(FIRST_RUN_PATH)
  })
  useEffect(() => {
    if (!userId || readText(windowStorage(), ASKED_KEY + userId) !== null) return
    const controller = new AbortController()
    const { signal } = controller
    // After a slow answer, nothing is taken from under the user's hands. The next visit to Home asks again.
    let hasTyped = false
    window.addEventListener('keydown', () => (hasTyped = true), { signal })
    void fetchSignInState(signal).then(state => {
      if (state && !signal.aborted && !hasTyped) handleState(userId, state)
    })
    return () => controller.abort()
  }, [userId])

  function closeWelcome() {
    setWelcoming(false)
    replace(FIRST_RUN_PATH)
  }
  return <Suspense>{isWelcoming && <SignInLayer open entry="welcome" onClose={closeWelcome} />}</Suspense>
}
