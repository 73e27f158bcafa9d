import { useEffectEvent, useLayoutEffect, type ReactNode } from 'react'
import { useAppStartup, useIsForegroundDone } from '../../../window/startup-session.tsx'

/** Covers the window again while the dashboard of another account begins. */
export function StartupAccount() {
  const startup = useAppStartup()
  const begin = useEffectEvent(() => startup?.begin())
  useLayoutEffect(() => begin(), [])
  return null
}

/** Lets what nobody waits for begin after the first screen is there. */
export const AfterForeground = ({ children }: { children: ReactNode }) => (useIsForegroundDone() ? children : null)
