import { isSameJson } from '@zenqo/contracts/json.ts'
import { createObservable } from '@zenqo/contracts/observable.ts'
import type { Stop } from '@zenqo/contracts/time.ts'

export interface CardStatus {
  /** A request of this card is running. */
  busy: boolean
  error: string | null
}

export interface CardStore<Part, State> {
  getState(): State
  subscribe(listener: () => void): Stop
  /** Starts over from the transcript's part, if that differs by value from the one before. */
  receive(part: Part): void
}

/** A card's own copy of its part, which the server's answers change until the transcript brings a newer one. */
export function createCardStore<Part, Fields extends object>(given: Part, fieldsOf: (part: Part) => Fields) {
  type State = Fields & CardStatus
  const { getState, setState, subscribe } = createObservable<State>({ busy: false, error: null, ...fieldsOf(given) })
  const update = (change: Partial<Fields> | Partial<CardStatus>) => setState({ ...getState(), ...change })

  const store: CardStore<Part, State> = {
    getState,
    subscribe,
    receive(part) {
      // Every streamed chunk and every history read copies the parts. A copy must not undo the user's decision.
      if (isSameJson(part, given)) return
      given = part
      update(fieldsOf(part))
    },
  }

  /** One request at a time. `isStale` tells whether the transcript brought a newer part meanwhile. */
  async function run(work: (isStale: () => boolean) => Promise<void>): Promise<void> {
    if (getState().busy) return
    const startedWith = given
    update({ busy: true, error: null })
    try {
      await work(() => given !== startedWith)
    } finally {
      update({ busy: false })
    }
  }
  return { store, update, run }
}
