export interface Subscribers<T> {
  /** False once the last callback has left. */
  readonly active: boolean
  readonly empty: boolean
  notify(value: T): void
  subscribe(callback: (value: T) => void): void
  /** Without a callback it removes all. */
  unsubscribe(callback?: (value: T) => void): Promise<void>
  /** Removes all when the signal fires, or at once when it has fired before. */
  leaveWith(signal: AbortSignal | undefined, onError?: (error: unknown) => void): Promise<void>
}

/** Who gets the results of a live query. When the last one leaves, `end` runs and nobody can join any more. */
export function createSubscribers<T>(
  first: ((value: T) => void) | undefined,
  end: () => Promise<unknown>,
): Subscribers<T> {
  let callbacks = first ? [first] : []
  let active = true
  async function unsubscribe(callback?: (value: T) => void) {
    callbacks = callback ? callbacks.filter(other => other !== callback) : []
    if (callbacks.length > 0 || !active) return
    active = false
    await end()
  }
  return {
    get active() {
      return active
    },
    get empty() {
      return callbacks.length === 0
    },
    notify(value) {
      for (const callback of callbacks) callback(value)
    },
    subscribe(callback) {
      if (!active) throw new Error('Live query is no longer active and cannot be subscribed to')
      callbacks = [...callbacks, callback]
    },
    unsubscribe,
    async leaveWith(signal, onError = () => {}) {
      if (signal?.aborted) await unsubscribe()
      signal?.addEventListener('abort', () => void unsubscribe().catch(onError), { once: true })
    },
  }
}
