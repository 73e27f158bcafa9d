import { after } from '@zenqo/ui/loading/after.ts'
import { FullPageLoader } from '@zenqo/ui/loading/full-page-loader.tsx'
import { createContext, use, useEffect, useMemo, useState, type ReactNode } from 'react'

/** Time for a frame or two. A window that nobody sees has none to wait for. */
const PAINT_MS = 50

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

/** Whether the first screen is painted. True a moment after the reveal, so that what waits for it doesn't delay the paint. */
export function useIsForegroundDone(): boolean {
  const isRevealed = useAppStartup()?.ready !== false
  const [isDone, setDone] = useState(isRevealed)
  if (isDone && !isRevealed) setDone(false)
  useEffect(() => (isRevealed ? after(PAINT_MS, () => setDone(true)) : undefined), [isRevealed])
  return isDone
}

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
