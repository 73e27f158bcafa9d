import { FullPageLoader } from '@zenqo/ui/loading/full-page-loader.tsx'
import { createContext, use, useDeferredValue, useMemo, useState, type ReactNode } from 'react'

/** The veil that covers the window until there is something to see. */
export interface AppStartup {
  /** False while the veil is up. */
  ready: boolean
  /** Lets the veil fade. */
  reveal(): void
  /** Brings it back at once. */
  begin(): void
}

const StartupContext = createContext<AppStartup | null>(null)

/** Null outside a start-up, where nobody waits for anything. */
export const useAppStartup = () => use(StartupContext)

/** Whether the first screen is there. It says so a moment later, so that what waits for it doesn't hold up its paint. */
export const useIsForegroundDone = () => useDeferredValue(useAppStartup()?.ready !== false)

/** Covers what is below it with the veil until a view there calls `reveal`. One inside another changes nothing. */
export function AppStartup({ children }: { children: ReactNode }) {
  return useAppStartup() ? children : <StartupSession>{children}</StartupSession>
}

function StartupSession({ children }: { children: ReactNode }) {
  const [{ ready, generation }, setSession] = useState({ ready: false, generation: 0 })
  const startup = useMemo<AppStartup>(
    () => ({
      ready,
      reveal: () => setSession(session => (session.ready ? session : { ...session, ready: true })),
      begin: () =>
        setSession(session => (session.ready ? { ready: false, generation: session.generation + 1 } : session)),
    }),
    [ready],
  )
  return (
    <StartupContext value={startup}>
      {children}
      <FullPageLoader key={generation} active={!ready} delayMs={0} />
    </StartupContext>
  )
}
