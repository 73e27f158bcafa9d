import { lazy, Suspense, useEffect, useLayoutEffect, useSyncExternalStore, type ReactNode } from 'react'
import { AdmissionContext } from '../session/admission-state.ts'
import type { ShellGate, ShellState } from './gate/shell-gate.ts'
import { AppStartup, useAppStartup } from '../window/startup-session.tsx'
import { WindowDragBar } from '../window/window-drag-bar.tsx'

const DashboardApp = lazy(() => import('../dashboard/shell/dashboard-app.tsx'))
const DesktopLogin = lazy(() => import('../sign-in/desktop-login.tsx'))
const DesktopRejected = lazy(() => import('../sign-in/desktop-rejected.tsx'))

/** The page's root view. */
export function Bootstrap({ gate }: { gate: ShellGate }) {
  const state = useSyncExternalStore(gate.subscribe, gate.getState)
  useEffect(() => gate.confirmShown())
  return (
    <AppStartup>
      <Suspense>
        <GateContent {...state} onRetry={gate.retry} />
      </Suspense>
    </AppStartup>
  )
}

function GateContent({ admission, gate, onRetry }: ShellState & { onRetry: () => void }) {
  if (admission.kind === 'admitted') {
    const { userId, workspaceId, sessionId } = admission.context
    return (
      <AdmissionContext value={admission}>
        <DashboardApp key={`${userId} ${workspaceId} ${sessionId}`} />
      </AdmissionContext>
    )
  }
  if (gate.kind === 'login') {
    return (
      <SignedOut>
        <DesktopLogin hasFailed={gate.hasFailed ?? false} />
      </SignedOut>
    )
  }
  if (gate.kind === 'rejected') {
    return (
      <SignedOut>
        <DesktopRejected reason={gate.reason} onRetry={onRetry} />
      </SignedOut>
    )
  }
  return <Veiled />
}

/** Lets the veil fade once what it shows has loaded. The dashboard does so itself, when its first view is ready. */
function SignedOut({ children }: { children: ReactNode }) {
  const startup = useAppStartup()
  useLayoutEffect(() => startup?.reveal(), [startup])
  return (
    <>
      <WindowDragBar />
      {children}
    </>
  )
}

function Veiled() {
  const startup = useAppStartup()
  useLayoutEffect(() => startup?.begin(), [startup])
  return null
}
