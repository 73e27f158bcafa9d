import { SUSPEND_EVENT } from '@zenqo/contracts/desktop/app-page-pushes.ts'
import { createObservable } from '@zenqo/contracts/observable.ts'
import type { Stop, Time } from '@zenqo/contracts/time.ts'

export type SendOutcome = 'sent' | 'failed' | 'undone'

export interface DispatchOptions {
  /** The page is being left. */
  leaving?: boolean
  /** The computer goes to sleep. */
  suspending?: boolean
}

export interface HeldSendHandlers {
  /** Returns whether the send may be held. */
  prepare(): Promise<boolean>
  /** Returns whether the message was sent. */
  dispatch(options: DispatchOptions): Promise<boolean>
  cancel(): void
  onHold(undo: () => void): void
  /** The undo window is over; the dispatch follows. */
  onRelease(): void
  onUndo(): void
  onFailed(): void
  /** Another composer already holds a send under one of this one's keys. */
  onAdopt?(): void
  /** That other composer's hold has ended. */
  onEnd?(outcome: SendOutcome): void
}

export interface HeldSendOptions {
  handlers: HeldSendHandlers
  holdMs: number
  keys: readonly string[]
}

interface Hold {
  undo(): void
  /** Lets the next composer use `key`, while the others stay held until the outcome is known. */
  free(key: string): void
  watchers: Set<(outcome: SendOutcome) => void>
}

/** Shared by the page's composers, so that one draft or thread is never sent from two of them. */
export const holds = createObservable<ReadonlyMap<string, Hold>>(new Map())

const heldFor = (keys: readonly string[]) => keys.map(key => holds.getState().get(key)).find(Boolean)

/**
 * Holds a send for the undo window. The hold outlives its composer, and is released at once when the page is left or the
 * computer sleeps.
 */
export function createHeldSend(firstOptions: HeldSendOptions, time: Time, page: EventTarget) {
  let options = firstOptions
  let isStarting = false
  /** Freed while this composer prepares its send. */
  let freeKey: string | null = null
  let own: Hold | null = null

  function hold(keys: readonly string[]) {
    const { holdMs } = options
    const timer = time.after(holdMs, () => void release())
    const releaseNow = ({ type }: Event) =>
      void release({ leaving: type === 'pagehide', suspending: type === SUSPEND_EVENT })
    const ends = ['pagehide', SUSPEND_EVENT]
    for (const event of ends) page.addEventListener(event, releaseNow)
    const created: Hold = { undo, free: key => letGo([key]), watchers: new Set() }
    let isWaiting = true

    /** True only once, so that a release and an undo can't both happen. */
    function stopWaiting() {
      const wasWaiting = isWaiting
      isWaiting = false
      timer.cancel()
      for (const event of ends) page.removeEventListener(event, releaseNow)
      return wasWaiting
    }

    function letGo(freed: readonly string[]) {
      const others = [...holds.getState()].filter(([key, held]) => held !== created || !freed.includes(key))
      holds.setState(new Map(others))
    }

    function end(outcome: SendOutcome) {
      own = null
      letGo(keys)
      for (const notify of created.watchers) notify(outcome)
    }

    async function release(dispatchOptions: DispatchOptions = {}) {
      if (!stopWaiting()) return
      options.handlers.onRelease()
      const isSent = await options.handlers.dispatch(dispatchOptions)
      if (!isSent) options.handlers.onFailed()
      end(isSent ? 'sent' : 'failed')
    }

    function undo() {
      if (!stopWaiting()) return
      options.handlers.cancel()
      options.handlers.onUndo()
      end('undone')
    }

    own = created
    holds.setState(new Map([...holds.getState(), ...keys.map(key => [key, created] as const)]))
    options.handlers.onHold(undo)
  }

  const current = () => own ?? heldFor(options.keys)

  return {
    setOptions(next: HeldSendOptions) {
      options = next
    },
    holding: () => current() !== undefined,
    undo: () => current()?.undo(),
    /** Lets the next composer with this key begin. The send can still be undone. */
    free(key: string) {
      if (isStarting) freeKey = key
      current()?.free(key)
    },

    async start(): Promise<void> {
      if (isStarting || current()) return
      isStarting = true
      freeKey = null
      const isReady = await options.handlers.prepare().finally(() => (isStarting = false))
      if (!isReady) return
      const keys = options.keys.filter(key => key !== freeKey)
      // Another composer may have taken a key while this one prepared.
      if (heldFor(keys)) {
        options.handlers.cancel()
        return options.handlers.onFailed()
      }
      hold(keys)
    },

    /** Follows another composer's hold on these keys, if there is one. */
    adopt(): Stop | undefined {
      const other = heldFor(options.keys)
      if (!other || other === own) return undefined
      const watcher = (outcome: SendOutcome) => options.handlers.onEnd?.(outcome)
      other.watchers.add(watcher)
      options.handlers.onAdopt?.()
      return () => void other.watchers.delete(watcher)
    },
  }
}
