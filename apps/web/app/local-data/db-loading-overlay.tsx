import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { useOnline } from '@zenqo/hooks/use-online.ts'
import { AdmissionRequestError } from '@zenqo/local-db/engine/admission/request-admission.ts'
import { localDbName } from '@zenqo/local-db/mirror/local-db-name.ts'
import { after } from '@zenqo/ui/loading/after.ts'
import { lazy, Suspense, useEffect, useState } from 'react'
import { recheckAdmission } from '../session/admission-recheck.ts'
import { useAppStartup } from '../window/startup-session.tsx'

// Hardly any start needs them.
const LocalDbErrorScreen = lazy(async () => ({
  default: (await import('./local-db-error-screen.tsx')).LocalDbErrorScreen,
}))
const StartupRecovery = lazy(async () => ({ default: (await import('./startup-recovery.tsx')).StartupRecovery }))

const STARTUP_RECOVERY_DELAY_MS = 30_000

/** Covers the window when the local database can't be used, and offers help when the start takes long. */
export function DbLoadingOverlay() {
  const { status, error, db } = useLocalDb()
  const startup = useAppStartup()
  const scope = useDashboardScope()
  const hasFailed = status === 'error'
  useEffect(() => {
    if (hasFailed) startup?.reveal()
  }, [hasFailed, startup])
  // The cause may be a session that the server has ended; then the sign-in takes this screen's place.
  useEffect(() => {
    if (hasFailed) recheckAdmission()
  }, [hasFailed])
  if (hasFailed) {
    const isRevoked =
      db?.admission.accessState === 'revoked' ||
      (error instanceof AdmissionRequestError && error.code === 'membership_revoked')
    return (
      <Suspense>
        {scope && <LocalDbErrorScreen error={error} dbName={localDbName(scope.userId)} isRevoked={isRevoked} />}
      </Suspense>
    )
  }
  return startup?.ready === false && <HelpAfterAWhile />
}

/** Counts from its own appearance. */
function HelpAfterAWhile() {
  const [isLate, setIsLate] = useState(false)
  const online = useOnline()
  useEffect(() => after(STARTUP_RECOVERY_DELAY_MS, () => setIsLate(true)), [])
  return <Suspense>{isLate && <StartupRecovery online={online} />}</Suspense>
}
