import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { useOnline } from '@zenqo/hooks/use-online.ts'
import { AdmissionRequestError } from '@zenqo/local-db/engine/admission/request-admission.ts'
import { localDbName } from '@zenqo/local-db/mirror/local-db-name.ts'
import { after } from '@zenqo/ui/loading/after.ts'
import { useEffect, useState } from 'react'
import { recheckAdmission } from '../session/admission-recheck.ts'
import { useAppStartup } from '../window/startup-session.tsx'
import { LocalDbErrorScreen } from './local-db-error-screen.tsx'
import { StartupRecovery } from './startup-recovery.tsx'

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
    return scope && <LocalDbErrorScreen error={error} dbName={localDbName(scope.userId)} isRevoked={isRevoked} />
  }
  return startup?.ready === false && <HelpAfterAWhile />
}

/** Counts from its own appearance. */
function HelpAfterAWhile() {
  const [isLate, setIsLate] = useState(false)
  const online = useOnline()
  useEffect(() => after(STARTUP_RECOVERY_DELAY_MS, () => setIsLate(true)), [])
  return isLate && <StartupRecovery online={online} />
}
