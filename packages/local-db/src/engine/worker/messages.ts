/** Messages between windows and workers about one database. Every message says its `type`. */

export interface InitOptions {
  /** Names the store, in its lock and its channel. */
  id?: string
  dataDir?: string
  relaxedDurability?: boolean
}

export interface ErrorRecord {
  name?: string | undefined
  message?: string | undefined
  code?: string | undefined
}

/** From a worker to the window that started it. */
export type WorkerMessage =
  | { type: 'here' }
  | { type: 'ready'; id: string }
  | { type: 'leader-now'; ownerId: string }
  | InitErrorMessage
  | NotifyMessage
  | TabMessage

/** From a window to the worker that it started. */
export type InitMessage = { type: 'init'; options: InitOptions; tabId: string }

/** On the store's broadcast channel, between its owner and all windows. */
export type BroadcastMessage =
  | { type: 'leader-here'; id: string; ownerId: string }
  | InitErrorMessage
  /** `id` is the window's tab id. */
  | { type: 'tab-here'; id: string }
  | NotifyMessage

export type NotifyMessage = { type: 'notify'; channel: string; payload: string }
export type InitErrorMessage = { type: 'init-error'; ownerId: string; error: ErrorRecord }

/**
 * Between one window and the owner, on that window's channel. The owner's own window has the worker's port instead: a
 * channel leads through another process, which takes longer than most statements do.
 */
export type TabMessage =
  | { type: 'connected'; ownerId?: string }
  | { type: 'rpc-call'; callId: string; method: string; args: unknown[] }
  | { type: 'rpc-return'; callId: string; result?: unknown }
  | { type: 'rpc-error'; callId: string; error: ErrorRecord }

/** The side of a worker's port on which the worker is. */
export interface WorkerPort {
  postMessage(message: WorkerMessage): void
  addEventListener(
    type: 'message',
    listener: (event: MessageEvent<InitMessage | TabMessage>) => void,
    options?: { once: boolean },
  ): void
  /** Ends the worker. */
  close(): void
}

/** Held by the store's owner as long as it lives; the other workers wait for it in line. */
export const electionLockName = (id: string) => `engine-election-lock:${id}`
/** Held by a window as long as it lives. Acquiring it means that the window has gone. */
export const tabCloseLockName = (tabId: string) => `engine-tab-close:${tabId}`
export const broadcastChannelName = (id: string) => `engine-broadcast:${id}`
export const tabChannelName = (tabId: string) => `engine-tab:${tabId}`

const OPENING_FAILED = 'LOCAL_DB_WORKER_INIT_FAILED'

export function openingFailure(error: unknown): ErrorRecord {
  const { name, message, code } = errorRecord(error)
  return { name: name || 'Error', message: message || String(error), code: code || OPENING_FAILED }
}

export function errorRecord(error: unknown): ErrorRecord {
  const { name, message, code } = Object(error) as ErrorRecord
  return { name, message, code }
}

export function errorFrom({ name, message, code }: ErrorRecord, otherwise: { message: string; code?: string }): Error {
  const error = new Error(message || otherwise.message)
  const knownCode = code || otherwise.code
  return Object.assign(error, { name: name || 'Error' }, knownCode && { code: knownCode })
}
