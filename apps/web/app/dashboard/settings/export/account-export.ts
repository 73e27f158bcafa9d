import type { AccountExportResult } from '@zenqo/contracts/desktop/account-export.ts'
import { createViewState, type StoreContext } from '../store/view-store.ts'

const FAILED = 'Your export could not finish. Please try again.'

export type ExportState = { kind: 'idle' } | { kind: 'preparing' } | Exclude<AccountExportResult, { kind: 'cancelled' }>

export function createAccountExport(
  { scope: { userId, workspaceId }, lifetime }: Pick<StoreContext, 'scope' | 'lifetime'>,
  runExport = globalThis.zenqoAccountExport,
) {
  const { update, ...store } = createViewState<{ status: ExportState }>({ status: { kind: 'idle' } })
  let running: AbortController | undefined

  async function exportOnce(signal: AbortSignal): Promise<ExportState> {
    if (!runExport) return { kind: 'failed', message: FAILED }
    try {
      const result = await runExport({ userId, workspaceId }, signal)
      return result.kind === 'cancelled' ? { kind: 'idle' } : result
    } catch (error) {
      return { kind: 'failed', message: (error instanceof Error && error.message) || FAILED }
    }
  }

  return {
    ...store,
    async request() {
      if (store.getState().status.kind === 'preparing') return
      running = new AbortController()
      const signal = AbortSignal.any([lifetime, running.signal])
      update({ status: { kind: 'preparing' } })
      const status = await exportOnce(signal)
      if (!signal.aborted) update({ status })
    },
    cancel() {
      running?.abort()
      update({ status: { kind: 'idle' } })
    },
  }
}
