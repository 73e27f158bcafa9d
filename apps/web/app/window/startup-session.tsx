import { after } from '@zenqo/ui/loading/after.ts'
import { FullPageLoader } from '@zenqo/ui/loading/full-page-loader.tsx'
import { createContext, use, useEffect, useLayoutEffect, useMemo, useState, type ReactNode } from 'react'

/** Time for a frame or two. A window that nobody sees has none to wait for. */
const PAINT_MS = 50
/** What waits for the first screen begins after so long in any case. */
const MAX_READ_MS = 1000

/** The veil that covers the window until there is something to see. */
export interface AppStartup {
  /** False while the veil is up. */
  ready: boolean
  /** Lets the veil fade. */
  reveal(): void
  /** Brings it back at once. */
  begin(): void
  /** Call it while the first screen still reads its rows. Returns how to end that. */
  beginRead(): () => void
}

const StartupContext = createContext<AppStartup | null>(null)
const ForegroundContext = createContext(true)

/** Null outside a start-up, where nobody waits for anything. */
export const useAppStartup = () => use(StartupContext)

/** Whether the first screen is painted, with its rows. True a moment later, so that what waits for it doesn't delay the paint. */
export const useIsForegroundDone = (): boolean => use(ForegroundContext)

/** For a view that is shown before its rows are read: what waits for the first screen then waits for them too. */
export function useForegroundRead(isReading: boolean): void {
  const beginRead = useAppStartup()?.beginRead
  useLayoutEffect(() => (isReading ? beginRead?.() : undefined), [isReading, beginRead])
}

/** Covers what is below it with the veil until a view there calls `reveal`. One inside another changes nothing. */
export function AppStartup({ children }: { children: ReactNode }) {
  return useAppStartup() ? children : <StartupSession>{children}</StartupSession>
}

function StartupSession({ children }: { children: ReactNode }) {
  const [{ ready, generation }, setSession] = useState({ ready: false, generation: 0 })
  const [reads, setReads] = useState(0)
  const startup = useMemo<AppStartup>(
    () => ({
      ready,
      reveal: () => setSession(session => (session.ready ? session : { ...session, ready: true })),
      begin: () =>
        setSession(session => (session.ready ? { ready: false, generation: session.generation + 1 } : session)),
      beginRead() {
        setReads(count => count + 1)
        return () => setReads(count => count - 1)
      },
    }),
    [ready],
  )
  return (
    <StartupContext value={startup}>
      <ForegroundContext value={useIsDue(ready, reads > 0 ? MAX_READ_MS : PAINT_MS)}>{children}</ForegroundContext>
      <FullPageLoader key={generation} active={!ready} delayMs={0} />
    </StartupContext>
  )
}

/** True so long after `ready`, until that is false again. */
function useIsDue(ready: boolean, delayMs: number): boolean {
  const [isDue, setDue] = useState(false)
  if (isDue && !ready) setDue(false)
  useEffect(() => (ready ? after(delayMs, () => setDue(true)) : undefined), [ready, delayMs])
  return isDue && ready
}
