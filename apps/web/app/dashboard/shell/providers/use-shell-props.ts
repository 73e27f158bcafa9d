import { installDoctor } from '@zenqo/local-db/diagnostics/doctor/install-doctor.ts'
import { getRegistry } from '@zenqo/local-db/diagnostics/doctor-registry.ts'
import { isDebugEnabled } from '@zenqo/local-db/diagnostics/is-debug-enabled.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { useLayoutEffect } from 'react'

/** Notes for a diagnostics report whose dashboard this is. */
export function useShellProps({ userId, workspaceId }: AccountScope): void {
  useLayoutEffect(() => {
    getRegistry().shellProps = { userId, workspaceId, debugEnabled: isDebugEnabled() }
    installDoctor()
  }, [userId, workspaceId])
}
