import type { Engine, EngineExtension, Row } from '../engine.ts'
import { type ChangeFeed, type ChangeFeedOptions, openChangeFeed } from './changes/change-feed.ts'
import type { ChangeRow } from './changes/change-statement.ts'
import { type IncrementalQuery, openIncrementalQuery, type OrderedRows } from './changes/incremental-query.ts'
import { type LiveQuery, type LiveQueryOptions, openLiveQuery } from './live-query.ts'
import type { LiveState } from './live-view.ts'
import { createLiveViews } from './live-views.ts'
import { createRefreshOrder } from './refresh-order.ts'

export interface LiveNamespace {
  /** Installs change notifications on every table. From then on a live query of a table without them fails. */
  prepare(): Promise<void>
  query<R = Row>(options: LiveQueryOptions<R>): Promise<LiveQuery<R>>
  /** Calls back with what changed in the query's rows, instead of all of them. */
  changes(options: ChangeFeedOptions<ChangeRow[]>): Promise<ChangeFeed>
  /** Calls back with all rows, while only what changed is read. */
  incrementalQuery(options: ChangeFeedOptions<OrderedRows>): Promise<IncrementalQuery>
}

/** Queries whose callbacks run again when the data behind them changes, in whatever window. */
export const live: EngineExtension<LiveNamespace> = {
  name: 'Live Queries',
  setup: async engine => ({ namespaceObj: createLiveNamespace(engine) }),
}

function createLiveNamespace(engine: Engine): LiveNamespace {
  const views = engine.remoteViews ?? createLiveViews(engine)
  const state: LiveState = { engine, views, isPrepared: false, order: createRefreshOrder() }
  return {
    async prepare() {
      await views.prepare()
      state.isPrepared = true
    },
    query: options => openLiveQuery(state, options),
    changes: options => openChangeFeed(state, options),
    incrementalQuery: options => openIncrementalQuery(state, options),
  }
}
