import { createObservable } from '@zenqo/contracts/observable.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { ConnectionSheetStep } from '../sheet/step.ts'
import type { ConnectionsStore } from '../store/create-store.ts'

/** A spinner that shows for less than this reads as a flicker. */
const MIN_SYNCING_MS = 1200

interface FlowState {
  sheet: ConnectionSheetStep | null
  /** Something is starting that must not be interrupted. */
  busy: boolean
  /** The keys of rows that left the list before the server confirmed their removal. */
  hidden: ReadonlySet<string>
  /** Row keys and connection kinds. */
  syncing: ReadonlySet<string>
  skipping: boolean
}

/** What the flows need of the page, as of its latest render. */
export interface FlowPage {
  locked: boolean
  /** The page's own address without its one-shot parameters. */
  basePath: string
  /** Where a mailbox's sign-in returns to. */
  mailNext: string
  toast(text: string): void
  toastFailure(text: string): void
  replace(href: string): void
  goHome(): void
  reloadSettings(): Promise<void>
  refreshIMessage(): Promise<unknown>
}

export interface FlowDeps {
  scope: AccountScope | null
  store: ConnectionsStore
  /** Aborts when the page unmounts or its scope changes, not when it is hidden. */
  lifetime: AbortSignal
  time: Time
  page(): FlowPage
}
export type Flow = ReturnType<typeof createFlow>

/** The state of the Integrations page, which all of its flows share. */
export function createFlow(deps: FlowDeps) {
  const { store, time, page } = deps
  const { getState, subscribe, setState } = createObservable<FlowState>({
    sheet: null,
    busy: false,
    hidden: new Set(),
    syncing: new Set(),
    skipping: false,
  })
  const update = (changes: Partial<FlowState>) => setState({ ...getState(), ...changes })

  function mark(set: 'hidden' | 'syncing', key: string, isIn: boolean) {
    const keys = new Set(getState()[set])
    if (isIn) keys.add(key)
    else keys.delete(key)
    update({ [set]: keys })
  }

  return {
    ...deps,
    getState,
    subscribe,
    update,
    mark,
    /**
     * For a connection that the user has removed and made again. Its old row stays hidden until a refresh shows it gone,
     * which never happens when the refreshes in between have failed.
     */
    showAgain: (key: string) => mark('hidden', key, false),
    setSheet: (sheet: ConnectionSheetStep | null) => update({ sheet }),

    /** Ends a step that waited for something, unless the user has opened another one meanwhile. */
    endStep(step: ConnectionSheetStep, next: ConnectionSheetStep | null = null) {
      const { sheet } = getState()
      if (sheet === step || sheet === null) update({ sheet: next })
    },

    async reload(): Promise<void> {
      await store.refresh()
      await page().reloadSettings()
    },

    /** Shows `key` as syncing while the work runs. */
    async runSync(key: string, work: () => Promise<void> = store.refresh): Promise<void> {
      const startedAt = time.monotonic()
      mark('syncing', key, true)
      try {
        await work()
      } finally {
        time.after(Math.max(0, startedAt + MIN_SYNCING_MS - time.monotonic()), () => mark('syncing', key, false))
      }
    },
  }
}
