import { SUSPEND_EVENT } from '@zenqo/contracts/desktop/app-page-pushes.ts'

/** After these, nobody can undo a change that is still held. A call made as late as "pagehide" may not reach the host. */
export const UNDO_ENDS = ['beforeunload', 'pagehide', SUSPEND_EVENT] as const
