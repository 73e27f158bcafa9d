import type { Stop, Time, Timer } from '@zenqo/contracts/time.ts'
import { asError } from '../as-error.ts'
import { holdLock } from './hold-lock.ts'
import { LeaderChangedError } from './leader-changed-error.ts'
import {
  type BroadcastMessage,
  broadcastChannelName,
  errorFrom,
  type InitErrorMessage,
  type InitMessage,
  type InitOptions,
  type TabMessage,
  tabChannelName,
  tabCloseLockName,
  type WorkerMessage,
} from './messages.ts'
import { createOwnerFence } from './owner-fence.ts'
import { createRemoteCalls } from './remote-calls.ts'

const ANNOUNCE_EVERY_MS = 16
const READY_WITHIN_MS = 60_000

export interface OwnerConnectionOptions {
  /** This window's own worker. It may become the owner, and ends with the connection. */
  worker: Worker
  init: InitOptions
  time: Time
  onLeaderChange(): void
  onNotification(channel: string, payload: string): void
  /** The connection ended by itself, for good. */
  onFailure(failure: Error): void
}

export type OwnerConnection = ReturnType<typeof connectToOwner>

interface ReadyWait {
  promise: Promise<void>
  resolve(): void
  reject(error: Error): void
  timer: Timer
}

/**
 * A window's line to whichever worker owns the database. When the owner changes, the calls that wait for the old one
 * fail, and the window announces itself until the new one answers.
 */
export function connectToOwner(options: OwnerConnectionOptions) {
  const { worker, init, time, onLeaderChange, onNotification, onFailure } = options
  const tabId = crypto.randomUUID()
  const fence = createOwnerFence()
  const calls = createRemoteCalls()
  const controller = new AbortController()
  const { signal } = controller
  let endedBy: Error | null = null
  let connected = false
  /** The owner id of this window's worker, once it became the owner. If it ends unnoticed, another takes its place. */
  let ownId: string | null = null
  const isLeader = () => ownId !== null && fence.ownerId === ownId
  let channels: { broadcast: BroadcastChannel; tab: BroadcastChannel } | null = null
  let releaseTab: Stop | null = null
  let announceTimer: Timer | null = null
  let readyWait: ReadyWait | null = null

  // Sent at once, and again when the worker asks: it may have asked before this listened, and a window that is starting
  // would answer late.
  const sendOptions = () => worker.postMessage({ type: 'init', options: init, tabId } satisfies InitMessage)
  sendOptions()
  worker.addEventListener('error', event => fail(asError(event.error ?? event.message)), { signal })
  worker.addEventListener(
    'message',
    ({ data }: MessageEvent<WorkerMessage>) => {
      if (data.type === 'here') sendOptions()
      if (data.type === 'ready') openChannels(data.id).catch((error: unknown) => fail(asError(error)))
      if (data.type === 'leader-now') {
        ownId = data.ownerId
        handleOwnerMessage(data.ownerId)
      }
      if (data.type === 'init-error') handleInitError(data)
      if (data.type === 'notify') onNotification(data.channel, data.payload)
      if (data.type === 'connected') handleConnected(data.ownerId)
      if ('callId' in data) calls.settle(data)
    },
    { signal },
  )

  async function openChannels(id: string) {
    const release = await holdLock(tabCloseLockName(tabId), signal)
    if (endedBy) return release()
    releaseTab = release
    const broadcast = new BroadcastChannel(broadcastChannelName(id))
    const tab = new BroadcastChannel(tabChannelName(tabId))
    broadcast.addEventListener('message', ({ data }: MessageEvent<BroadcastMessage>) => {
      // The owner has told its own window already.
      if (data.type === 'notify' && !isLeader()) onNotification(data.channel, data.payload)
      if (data.type === 'leader-here') handleOwnerMessage(data.ownerId)
      if (data.type === 'init-error') handleInitError(data)
    })
    tab.addEventListener('message', ({ data }: MessageEvent<TabMessage>) => {
      if (data.type === 'connected') handleConnected(data.ownerId)
      else calls.settle(data)
    })
    channels = { broadcast, tab }
    announce()
  }

  function announce() {
    announceTimer?.cancel()
    if (!channels || connected || endedBy) return
    channels.broadcast.postMessage({ type: 'tab-here', id: tabId } satisfies BroadcastMessage)
    // An owner that is known has heard this, and answers once the store is open.
    if (fence.ownerId === undefined) announceTimer = time.after(ANNOUNCE_EVERY_MS, announce)
  }

  function handleOwnerMessage(ownerId: string) {
    if (fence.announce(ownerId)) {
      connected = false
      calls.failAll(new LeaderChangedError())
      onLeaderChange()
    }
    // An owner that takes long to open says so again and again.
    if (readyWait) {
      readyWait.timer.cancel()
      readyWait.timer = startTimeout()
    }
    announce()
  }

  function handleConnected(ownerId: string | undefined) {
    // A late answer of an owner that has gone says nothing about its successor.
    if (fence.ownerId !== undefined && ownerId !== undefined && ownerId !== fence.ownerId) return
    if (ownerId !== undefined) fence.adopt(ownerId)
    connected = true
    announceTimer?.cancel()
    readyWait?.resolve()
  }

  function handleInitError({ ownerId, error }: InitErrorMessage) {
    const isFromAnotherOwner = fence.ownerId === undefined ? connected : ownerId !== fence.ownerId
    if (isFromAnotherOwner) return
    const fallback = { message: 'Local database worker initialization failed', code: 'LOCAL_DB_WORKER_INIT_FAILED' }
    fail(errorFrom(error, fallback))
  }

  async function whenReady(): Promise<void> {
    if (endedBy) throw endedBy
    if (connected) return
    readyWait ??= waitForOwner()
    try {
      await readyWait.promise
    } finally {
      readyWait?.timer.cancel()
      readyWait = null
    }
  }

  function waitForOwner(): ReadyWait {
    let resolve!: ReadyWait['resolve']
    let reject!: ReadyWait['reject']
    const promise = new Promise<void>((resolvePromise, rejectPromise) => {
      resolve = resolvePromise
      reject = rejectPromise
    })
    return { promise, resolve, reject, timer: startTimeout() }
  }

  function startTimeout(): Timer {
    return time.after(READY_WITHIN_MS, () =>
      fail(
        Object.assign(new Error('Local database worker did not become ready. Existing windows were left open'), {
          code: 'LOCAL_DB_WORKER_INIT_TIMEOUT',
        }),
      ),
    )
  }

  function fail(reason: Error) {
    if (endedBy) return
    end(reason)
    onFailure(reason)
  }

  /** For good. If this window's worker was the owner, the next one takes over. */
  function end(reason: Error) {
    if (endedBy) return
    endedBy = reason
    connected = false
    controller.abort()
    announceTimer?.cancel()
    calls.failAll(reason)
    readyWait?.reject(reason)
    channels?.broadcast.close()
    channels?.tab.close()
    releaseTab?.()
    worker.terminate()
  }

  return {
    fence,
    whenReady,
    async call(method: string, ...args: unknown[]): Promise<unknown> {
      fence.assert()
      await whenReady()
      fence.assert()
      const line = isLeader() ? worker : channels!.tab
      return calls.start(method, args, message => line.postMessage(message))
    },
    close: () => end(new Error('Local database worker is closed')),
    get isReady() {
      return connected
    },
    get isLeader() {
      return isLeader()
    },
    get isClosed() {
      return endedBy !== null
    },
  }
}
