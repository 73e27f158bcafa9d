import type { Session } from '@supabase/auth-js'
import type { AccountExportResult } from '@zenqo/contracts/desktop/account-export.ts'
import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'

const SIGN_IN_AGAIN = 'Sign in again to export your data.'

interface ExportOwner {
  userId: string
  workspaceId: string
}

declare global {
  /** Saves all that the account has to a file that the user chooses. The signal gives it up. */
  var zenqoAccountExport: ((owner: ExportOwner, signal: AbortSignal) => Promise<AccountExportResult>) | undefined
}

export function installAccountExport({
  host,
  readSession,
}: {
  host: Pick<ZenqoDesktop, 'startAccountExport' | 'cancelAccountExport'>
  readSession: () => Promise<Session | null>
}): void {
  globalThis.zenqoAccountExport = async ({ userId, workspaceId }, signal) => {
    signal.throwIfAborted()
    const session = await readSession()
    signal.throwIfAborted()
    if (session?.user.id !== userId) return { kind: 'failed', message: SIGN_IN_AGAIN }

    const requestId = crypto.randomUUID()
    const cancel = () => void host.cancelAccountExport(requestId).catch(() => {})
    signal.addEventListener('abort', cancel, { once: true })
    const result = await host
      .startAccountExport({ userId, workspaceId, requestId, bearer: session.access_token })
      .finally(() => signal.removeEventListener('abort', cancel))
    signal.throwIfAborted()
    return result
  }
}
