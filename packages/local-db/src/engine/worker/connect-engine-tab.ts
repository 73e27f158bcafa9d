import type { Stop } from '@zenqo/contracts/time.ts'
import type { EmbeddedEngine } from '../embedded-engine.ts'
import type { StructuredLogger } from '../logging/logger.ts'
import { holdLock } from './hold-lock.ts'
import { errorRecord, tabChannelName, tabCloseLockName, type TabMessage, type WorkerPort } from './messages.ts'
import { createTabApi } from './tab-api.ts'

/** From a window's tab id to the function that confirms its connection again. */
export type ConnectedTabs = Map<string, () => void>

export interface TabConnection {
  tabId: string
  /** The way to the window, if it is the one that started this worker. */
  port: WorkerPort | null
  ownerId: string
  tabs: ConnectedTabs
  engine: EmbeddedEngine
  logger: StructuredLogger
}

/** Serves one window until it goes. A window that is connected already is only told so. */
export function connectEngineTab({ tabId, port, ownerId, tabs, engine, logger }: TabConnection): void {
  const known = tabs.get(tabId)
  if (known) return known()

  const line: WorkerPort = port ?? new BroadcastChannel(tabChannelName(tabId))
  let departed = false
  const post = (message: TabMessage) => {
    if (!departed) line.postMessage(message)
  }
  const acknowledge = () => post({ type: 'connected', ownerId })
  tabs.set(tabId, acknowledge)

  void holdLock(tabCloseLockName(tabId)).then((release: Stop) => {
    departed = true
    if (!port) line.close()
    tabs.delete(tabId)
    release()
  })

  const api: Partial<Record<string, (...args: never[]) => Promise<unknown>>> = createTabApi(tabId, engine)

  line.addEventListener('message', async ({ data }) => {
    if (data.type !== 'rpc-call') return
    const { callId, method, args } = data
    try {
      const operation = Object.hasOwn(api, method) ? api[method] : undefined
      if (!operation) throw new Error(`Unknown operation ${method}`)
      engine._checkDurability()
      const result = await operation(...(args as never[]))
      post({ type: 'rpc-return', callId, ...(result !== undefined && { result }) })
    } catch (error) {
      // The message can hold what people wrote.
      const { name, code } = errorRecord(error)
      logger.warn('local-db.worker.call-failed', { method, name, code })
      post({ type: 'rpc-error', callId, error: errorRecord(error) })
    }
  })
  acknowledge()
}
