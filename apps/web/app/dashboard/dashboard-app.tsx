import { useLayoutEffect } from 'react'
import { useAdmission } from '../start/admission/admission-state.ts'
import { useAppStartup } from '../start/startup-session.tsx'

/** The signed-in application. It is created anew for every user, workspace and session. */
export default function DashboardApp() {
  const { context } = useAdmission()
  const startup = useAppStartup()
  useLayoutEffect(() => startup?.reveal(), [startup])
  return (
    <main className="grid min-h-dvh place-content-center gap-3">
      <h1 className="type-title-2">{context.email}</h1>
    </main>
  )
}
