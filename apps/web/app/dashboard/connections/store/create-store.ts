import { createObservable } from '@zenqo/contracts/observable.ts'
import { settingsAssistantsSchema } from '@zenqo/contracts/settings/assistants.ts'
import { settingsConnectionsSchema } from '@zenqo/contracts/settings/connections.ts'
import { systemTime, type Stop, type Timer } from '@zenqo/contracts/time.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { desktopConnectionsAttention } from './attention.ts'
import { detectConnectionsHost, INITIAL_STATE, type ConnectionsState } from './state.ts'

const CONNECTIONS_PATH = '/api/settings/connections'
export const ASSISTANTS_PATH = '/api/settings/mcp-sessions'
const CONNECTIONS_REFRESH_MS = 30_000
const ASSISTANTS_TIMEOUT_MS = 20_000

export type ConnectionsStore = ReturnType<typeof createConnectionsStore>

/** What the user has connected, as the server last said. On the Mac every change also goes to the tray. */
export function createConnectionsStore(scope: AccountScope | null, time = systemTime) {
  const { getState, subscribe, setState } = createObservable(INITIAL_STATE)
  let isAttached = false
  let watchers = 0
  let intervalWatchers = 0
  let timer: Timer | undefined

  function update(changes: Partial<ConnectionsState>) {
    const state = { ...getState(), ...changes }
    if (scope && state.host === 'mac') {
      // The next change sends a whole record again, so a lost one needs no retry.
      globalThis.zenqoDesktop
        ?.publishConnectionsAttention(desktopConnectionsAttention(state, scope.userId))
        .catch(() => {})
    }
    setState(state)
  }

  /** Keeps one load in flight at most: a new one aborts its predecessor, whose caller then waits for the new one. */
  function createLoader(load: (signal: AbortSignal) => Promise<Partial<ConnectionsState>>, onFailure?: () => void) {
    let current: { controller: AbortController; over: Promise<void> } | null = null
    /** Resolves once the state is as new as this call, or the load has failed. */
    async function refresh(): Promise<void> {
      if (!scope) return
      current?.controller.abort()
      const controller = new AbortController()
      current = { controller, over: run(controller) }
      await current.over
    }
    async function run(controller: AbortController): Promise<void> {
      const changes = await load(controller.signal).catch(() => null)
      if (current?.controller !== controller) return current?.over
      current = null
      if (changes) update(changes)
      else onFailure?.()
    }
    function abort() {
      current?.controller.abort()
      current = null
    }
    return { refresh, abort, isIdle: () => current === null }
  }

  const connections = createLoader(
    async signal => ({
      connections: await callServer(CONNECTIONS_PATH, { scope, signal, time, schema: settingsConnectionsSchema }),
      connectionsFailed: false,
    }),
    () => update({ connectionsFailed: true }),
  )
  const assistants = createLoader(async signal => ({
    assistants: await callServer(ASSISTANTS_PATH, {
      scope,
      signal,
      time,
      timeoutMs: ASSISTANTS_TIMEOUT_MS,
      schema: settingsAssistantsSchema,
    }),
  }))

  async function refresh(): Promise<void> {
    await Promise.all([connections.refresh(), assistants.refresh()])
  }

  return {
    getState,
    subscribe,
    /** Loads both records. */
    refresh,
    refreshConnections: connections.refresh,
    refreshAssistants: assistants.refresh,
    ensureConnections() {
      if (!getState().connections && connections.isIdle()) void connections.refresh()
    },
    ensureAssistants() {
      if (!getState().assistants && assistants.isIdle()) void assistants.refresh()
    },
    setExtensionSilent: (extensionSilent: boolean) => update({ extensionSilent }),
    setCaptureFailure(captureFailure: ConnectionsState['captureFailure']) {
      if (captureFailure !== getState().captureFailure) update({ captureFailure })
    },

    /** False once the dashboard has left this store's scope. */
    isAttached: () => isAttached,
    attach(): Stop {
      isAttached = true
      if (!getState().host) update({ host: detectConnectionsHost() })
      return () => {
        isAttached = false
        connections.abort()
        assistants.abort()
      }
    },

    /** Refreshes on focus and on coming back online, and with `interval` also periodically. */
    watch({ interval }: { interval: boolean }): Stop {
      watchers++
      window.addEventListener('focus', refresh)
      window.addEventListener('online', refresh)
      if (interval && intervalWatchers++ === 0) timer = time.every(CONNECTIONS_REFRESH_MS, refresh)
      return () => {
        if (interval && --intervalWatchers === 0) timer?.cancel()
        if (--watchers > 0) return
        window.removeEventListener('focus', refresh)
        window.removeEventListener('online', refresh)
      }
    },
  }
}
