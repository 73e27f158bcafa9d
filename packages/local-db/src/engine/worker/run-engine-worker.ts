import type { EmbeddedEngine } from '../embedded-engine.ts'
import { createLogger, type StructuredLogger } from '../logging/logger.ts'
import { type ConnectedTabs, connectEngineTab } from './connect-engine-tab.ts'
import { holdLock } from './hold-lock.ts'
import {
  type BroadcastMessage,
  broadcastChannelName,
  electionLockName,
  type ErrorRecord,
  errorRecord,
  type InitMessage,
  type InitOptions,
  openingFailure,
  type WorkerPort,
} from './messages.ts'

export interface EngineWorkerOptions {
  port: WorkerPort
  /** Opens the engine, once this worker owns the store. `stillOpening` tells the windows to go on waiting. */
  init(options: InitOptions, stillOpening: () => void): Promise<EmbeddedEngine>
  logger?: StructuredLogger
}

/**
 * The life of a window's database worker. Of all workers of a store, one at a time owns it: it opens the engine and
 * serves every window. The others wait until it has gone, and then the one that waited longest takes its place.
 */
export async function runEngineWorker({ port, init, logger = createLogger() }: EngineWorkerOptions): Promise<void> {
  const { options = {}, tabId } = await receiveInit(port)
  const id = options.id ?? defaultIdentity(options.dataDir)
  port.postMessage({ type: 'ready', id })
  const channel = new BroadcastChannel(broadcastChannelName(id))
  const broadcast = (message: BroadcastMessage) => channel.postMessage(message)
  await holdLock(electionLockName(id))

  const ownerId = crypto.randomUUID()
  const announce = () => broadcast({ type: 'leader-here', id, ownerId })
  const tabs: ConnectedTabs = new Map()
  const opening = open(() => init(options, announce))
  channel.addEventListener('message', async ({ data }: MessageEvent<BroadcastMessage>) => {
    if (data.type !== 'tab-here') return
    const opened = await opening
    if ('error' in opened) broadcast({ type: 'init-error', ownerId, error: opened.error })
    else connectEngineTab({ tabId: data.id, port: data.id === tabId ? port : null, tabs, ownerId, ...opened, logger })
  })
  announce()
  port.postMessage({ type: 'leader-now', ownerId })

  const opened = await opening
  if ('error' in opened) {
    broadcast({ type: 'init-error', ownerId, error: opened.error })
    port.postMessage({ type: 'init-error', ownerId, error: opened.error })
    return
  }
  opened.engine.onNotification((channel, payload) => {
    port.postMessage({ type: 'notify', channel, payload })
    broadcast({ type: 'notify', channel, payload })
  })
  opened.engine.onFailure(failure => {
    // Memory is ahead of storage now. The next owner opens what is stored, and this one must save nothing more.
    port.postMessage({ type: 'init-error', ownerId, error: errorRecord(failure) })
    // The window whose change couldn't be saved still gets its answer.
    setTimeout(() => port.close())
  })
}

function receiveInit(port: WorkerPort): Promise<Partial<InitMessage>> {
  return new Promise(resolve => {
    port.addEventListener('message', ({ data }) => resolve(data.type === 'init' ? data : {}), { once: true })
    port.postMessage({ type: 'here' })
  })
}

async function open(init: () => Promise<EmbeddedEngine>): Promise<{ engine: EmbeddedEngine } | { error: ErrorRecord }> {
  try {
    return { engine: await init() }
  } catch (error) {
    return { error: openingFailure(error) }
  }
}

/** Workers of the same script share a store when nobody names it. */
const defaultIdentity = (dataDir = '') => `${location.href}:${dataDir}`
