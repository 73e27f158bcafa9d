import type { SettingsAssistants } from '@zenqo/contracts/settings/assistants.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import type { ConfirmStep } from '../sheet/step.ts'
import { ASSISTANTS_PATH } from '../store/create-store.ts'
import type { ConnectionsState } from '../store/state.ts'
import { succeeded } from '../store/succeeded.ts'
import { desktopWhatsAppHost } from '../whatsapp/host.ts'
import type { Flow } from './flow.ts'

const DISCONNECT_APP_PATH = '/api/connections/mcp/disconnect'

/** A disconnect, unlink or removal that the user has to confirm. */
export interface Removal extends Omit<ConfirmStep, 'kind' | 'onConfirm'> {
  key: string
  name: string
  done: string
  work(): Promise<boolean>
}

/** A confirmed row leaves the list at once, and comes back if the server refuses. */
export function createRemovals(flow: Flow) {
  const { scope, store, page } = flow
  /** For each accepted removal, the assistants record that predates it. */
  const recordBefore = new Map<string, SettingsAssistants | null>()

  async function remove({ key, name, done, work }: Removal): Promise<boolean> {
    recordBefore.delete(key)
    flow.setSheet(null)
    flow.mark('hidden', key, true)
    page().toast(done)
    const isDone = await work().catch(() => false)
    if (isDone) recordBefore.set(key, store.getState().assistants)
    // The user was told it is done, so they must hear otherwise even after leaving the page.
    else if (store.isAttached()) {
      flow.mark('hidden', key, false)
      page().toastFailure(`${name} could not be disconnected. Try again.`)
    }
    return isDone
  }

  /** Returns whether the server accepted the request. After a lost answer, `isRemoved` decides by the new state. */
  async function post(path: string, body: object, isRemoved: (state: ConnectionsState) => boolean): Promise<boolean> {
    const isAnswered = await succeeded(callServer(path, { scope, body }))
    if (isAnswered) void flow.reload()
    else await store.refresh()
    return isAnswered || isRemoved(store.getState())
  }

  return {
    confirmRemoval(removal: Removal) {
      const { title, message, label, tone } = removal
      flow.setSheet({ kind: 'confirm', title, message, label, tone, onConfirm: () => remove(removal) })
    },

    async disconnectApp(connectionId: string, isWhatsApp: boolean): Promise<boolean> {
      const isDone = await post(
        DISCONNECT_APP_PATH,
        { connectionId },
        ({ connections }) => connections?.apps.every(app => app.connectionId !== connectionId) === true,
      )
      const host = desktopWhatsAppHost()
      // This may fail: the server has revoked the pairing, and the host also learns that from its next report.
      if (isDone && isWhatsApp && host.kind === 'mac') await succeeded(host.bridge.whatsappDisconnect())
      return isDone
    },

    removeAssistant: (clientId: string) =>
      post(
        ASSISTANTS_PATH,
        { action: 'disconnect', clientId, requestId: crypto.randomUUID() },
        // One that the server is still removing stays listed until it is gone.
        ({ assistants }) =>
          assistants?.connections.every(app => app.clientId !== clientId || app.disconnectState === 'inflight') ===
          true,
      ),

    /** Forgets hidden rows that are gone, and brings back an AI app whose accepted removal later failed. */
    reconcileHidden(rows: readonly { key: string; kind: string; state: string }[]) {
      for (const key of flow.getState().hidden) {
        const row = rows.find(row => row.key === key)
        const isReloaded = recordBefore.has(key) && recordBefore.get(key) !== store.getState().assistants
        const hasFailedLater = isReloaded && row?.kind === 'assistant' && row.state === 'attention'
        if (!row || hasFailedLater) flow.mark('hidden', key, false)
      }
    },
  }
}
