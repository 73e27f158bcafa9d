import { createObservable } from '@zenqo/contracts/observable.ts'
import { sleep, type Stop, type Time } from '@zenqo/contracts/time.ts'
import type { WakeView } from '@zenqo/contracts/wakes.ts'
import type { WakesApi } from './wakes-api.ts'

export const UNDO_MS = 4000
/** Doubled with each failure. */
const RETRY_MS = 5000
const MAX_RETRY_MS = 40_000

export interface WakeState {
  wakes: readonly WakeView[]
  /** The first load has ended, also if it failed. */
  loaded: boolean
  /** A move or a cancellation is in flight. */
  busy: boolean
  /** The wakes whose completion can still be undone. */
  done: ReadonlySet<string>
}

export interface WakeToasts {
  success(message: string): void
  failure(message: string): void
  /** Returns what dismisses the toast. */
  undoable(message: string, undo: () => void): Stop
}

type WakesCheck = (wakes: readonly WakeView[]) => boolean

/** Qiro's wakes, which are read from the server and not from the mirror, and the user's changes to them. */
export function createWakeStore(api: WakesApi, toasts: WakeToasts, time: Time) {
  const state = createObservable<WakeState>({ wakes: [], loaded: false, busy: false, done: new Set() })
  const patch = (changes: Partial<WakeState>) => state.setState({ ...state.getState(), ...changes })
  const without = (id: string) => state.getState().wakes.filter(wake => wake.id !== id)
  const including = (wake: WakeView) => [...without(wake.id), wake].sort((a, b) => Date.parse(a.at) - Date.parse(b.at))
  /** Completions in their undo window, each with what closes its timer and toast. */
  const undoable = new Map<string, Stop>()
  /** Completions in flight. A list that was read meanwhile may still have them. */
  const completing = new Set<string>()
  let latestLoad = 0

  /** Returns the wakes as the server has them, or null if it can't be asked. */
  async function load() {
    const loadId = ++latestLoad
    const hidden = new Set(completing)
    // A failed load shows no error: the list stays as it was.
    const list = await api.list().catch(() => null)
    if (loadId === latestLoad) {
      patch({ loaded: true, ...(list && { wakes: list.wakes.filter(({ id }) => !hidden.has(id)) }) })
    }
    return list && list.wakes
  }

  /** Perhaps only the answer was lost: a change that the server has made is no failure. Returns what `load` does. */
  async function handleFailure(message: string, isMade: WakesCheck) {
    const wakes = await load()
    if (!wakes || !isMade(wakes)) toasts.failure(message)
    return wakes
  }
  const isGone =
    (id: string): WakesCheck =>
    wakes =>
      wakes.every(wake => wake.id !== id)

  async function change(write: () => Promise<void>, failure: string, isMade: WakesCheck) {
    if (state.getState().busy) return
    patch({ busy: true })
    try {
      await write()
    } catch {
      await handleFailure(failure, isMade)
    } finally {
      patch({ busy: false })
    }
  }

  function closeUndoWindow(id: string) {
    undoable.get(id)?.()
    undoable.delete(id)
    patch({ done: new Set(undoable.keys()) })
  }

  async function commit(id: string, keepalive: boolean) {
    closeUndoWindow(id)
    const wake = state.getState().wakes.find(each => each.id === id)
    patch({ wakes: without(id) })
    completing.add(id)
    try {
      await api.complete(id, keepalive).finally(() => completing.delete(id))
    } catch {
      const wakes = await handleFailure('Could not update this reminder.', isGone(id))
      if (!wakes && wake) patch({ wakes: including(wake) })
    }
  }

  return {
    getState: state.getState,
    subscribe: state.subscribe,
    load,
    /** Since a failed load shows no error, the list would look complete after an outage. */
    async loadWithRetries(signal: AbortSignal) {
      let delayMs = RETRY_MS
      while (!signal.aborted && !(await load())) {
        // An aborted wait ends the loop.
        await sleep(time, delayMs, signal).catch(() => {})
        delayMs = Math.min(2 * delayMs, MAX_RETRY_MS)
      }
    },
    move: ({ id }: WakeView, at: Date) =>
      change(
        async () => {
          const { wake } = await api.move(id, at)
          patch({ wakes: including(wake) })
          toasts.success(wake.local ? `Moved to ${wake.local}` : 'Moved')
        },
        "Couldn't move this reminder",
        wakes => wakes.some(wake => wake.id === id && Date.parse(wake.at) === at.getTime()),
      ),
    cancel: ({ id, instructionId }: WakeView) =>
      change(
        async () => {
          await api.cancel(id)
          patch({ wakes: without(id) })
          toasts.success(instructionId ? 'Instruction paused' : 'Reminder cancelled')
        },
        "Couldn't cancel this reminder",
        isGone(id),
      ),
    complete({ id, completable }: WakeView) {
      if (!completable || undoable.has(id)) return
      const timer = time.after(UNDO_MS, () => commit(id, false))
      const dismissToast = toasts.undoable('Reminder completed', () => closeUndoWindow(id))
      undoable.set(id, () => {
        timer.cancel()
        dismissToast()
      })
      patch({ done: new Set(undoable.keys()) })
    },
    /** Sends the completions that are still in their undo window, before the view or the page goes. */
    flush() {
      for (const id of undoable.keys()) void commit(id, true)
    },
  }
}
