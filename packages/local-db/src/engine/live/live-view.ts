import type { Stop } from '@zenqo/contracts/time.ts'
import type { Engine } from '../engine.ts'
import type { BackendMessage } from '../statements/backend-message.ts'
import type { RefreshOrder } from './refresh-order.ts'
import type { LiveViews, ViewRequest } from './view-request.ts'

/** What the live queries of one engine share. */
export interface LiveState {
  engine: Engine
  views: LiveViews
  /** Whether every table has change notifications. Live queries leave the catalog's triggers alone from then on. */
  isPrepared: boolean
  order: RefreshOrder
}

export interface LiveView {
  /** How the names of all objects of this view begin. */
  prefix: string
  name: string
  /** Makes the view, and returns what the reads returned. After an owner change it does so again. */
  open(
    request: Pick<ViewRequest, 'script' | 'reads'>,
    onRows?: (rows: BackendMessage[]) => void,
  ): Promise<BackendMessage[][]>
  /** Ends the listening, and drops the view and what the script `drop` names. */
  close(drop: string): Promise<void>
  /** Whether a failure says that the connection which had the view's objects is gone, and they with it. */
  isGone(error: unknown): boolean
}

/** A query as a temporary view. `onChange` is called after every commit that changed a table behind it. */
export function createLiveView(
  state: LiveState,
  { query, params }: { query: string; params?: readonly unknown[] | null | undefined },
  onChange: () => void,
): LiveView {
  const { engine, views } = state
  const prefix = `live_query_${crypto.randomUUID().replaceAll('-', '')}`
  const name = `${prefix}_view`
  let channels: readonly string[] = []
  /** What was notified while the view was being made. Only then is it known whether that concerns it. */
  let early: Set<string> | null = null
  let stopListening: Stop | null = null
  const isGone = (error: unknown) =>
    error instanceof Error && error.message.includes(`"${prefix}`) && error.message.endsWith('does not exist')

  function receive(channel: string) {
    if (early) early.add(channel)
    else if (channels.includes(channel)) onChange()
  }

  return {
    prefix,
    name,
    isGone,
    async open({ script, reads }, onRows) {
      const notified = (early = new Set<string>())
      stopListening ??= engine.onNotification(receive)
      try {
        const made = { name, query, params: params ?? [], script, reads }
        const opened = await views.open(
          { ...made, isStrict: state.isPrepared, isReadFirst: onRows !== undefined },
          onRows,
        )
        channels = opened.channels
        if (channels.some(channel => notified.has(channel))) onChange()
        return opened.replies
      } finally {
        early = null
      }
    },
    async close(drop) {
      stopListening?.()
      stopListening = null
      try {
        await views.run(`DROP VIEW IF EXISTS ${name}; ${drop}`)
      } catch (error) {
        if (!isGone(error)) throw error
      }
    },
  }
}
