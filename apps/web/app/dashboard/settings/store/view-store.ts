import { createObservable, type Observable } from '@zenqo/contracts/observable.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { callServer } from '@zenqo/hooks/server/call-server.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'

/** What the store of a settings view works with. */
export interface StoreContext {
  scope: AccountScope
  /** `callServer` with the scope headers. */
  call: typeof callServer
  /** Aborts when the view unmounts, not when it is hidden. */
  lifetime: AbortSignal
  time: Time
}

export type ViewStore<State> = Pick<Observable<State>, 'getState' | 'subscribe'>

export function createViewState<State extends object>(initial: State) {
  const { getState, subscribe, setState } = createObservable(initial)
  return { getState, subscribe, update: (changes: Partial<State>) => setState({ ...getState(), ...changes }) }
}

/** Each call returns the signal for a new request, and aborts the one before. */
export function supersedingSignals(lifetime: AbortSignal): () => AbortSignal {
  let current: AbortController | undefined
  return () => {
    current?.abort()
    current = new AbortController()
    return AbortSignal.any([lifetime, current.signal])
  }
}
