/** What windows and workers tell each other about one database. Every message says its `type`. */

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

/** Between a window and the worker that it started. */
export type WorkerMessage =
  | { type: 'here' }
  | { type: 'ready'; id: string }
  | { type: 'leader-now'; ownerId: string }
  | InitErrorMessage
export type InitMessage = { type: 'init'; options: InitOptions }

/** On the store's broadcast channel, between its owner and all windows. */
export type BroadcastMessage =
  | { type: 'leader-here'; id: string; ownerId: string }
  | InitErrorMessage
  /** `id` is the window's tab id. */
  | { type: 'tab-here'; id: string }
  | { type: 'notify'; channel: string; payload: string }

export type InitErrorMessage = { type: 'init-error'; ownerId: string; error: ErrorRecord }

/** On the channel of one window, between it and the owner. */
export type TabMessage =
  | { type: 'connected'; ownerId?: string }
  | { type: 'rpc-call'; callId: string; method: string; args: unknown[] }
  | { type: 'rpc-return'; callId: string; result?: unknown }
  | { type: 'rpc-error'; callId: string; error: ErrorRecord }

export const electionLockName = (id: string) => `engine-election-lock:${id}`
export const tabCloseLockName = (tabId: string) => `engine-tab-close:${tabId}`
export const broadcastChannelName = (id: string) => `engine-broadcast:${id}`
export const tabChannelName = (tabId: string) => `engine-tab:${tabId}`
