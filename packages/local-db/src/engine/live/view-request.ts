import type { BackendMessage } from '../statements/backend-message.ts'

/** Plain data, which can go to another thread. */
export interface ViewRequest {
  /** Of the view. */
  name: string
  query: string
  params: readonly unknown[]
  /** Whether a table without change notifications is an error. */
  isStrict: boolean
  /** Makes further objects once the view is there. */
  script: string
  /** Whether the query's rows are wanted before the view is there. */
  isReadFirst: boolean
  /** Queries of the view, for the same moment. */
  reads: readonly string[]
}

export interface OpenedView {
  /** On which a change of the tables behind the view is notified. */
  channels: string[]
  /** What the reads returned. */
  replies: BackendMessage[][]
}

/**
 * Makes the temporary views of live queries, right beside the database: all the statements of one cost a window a single
 * call, and the other windows never wait for this one's thread in between.
 */
export interface LiveViews {
  /** Installs change notifications on every table. */
  prepare(): Promise<void>
  /** `onRows` gets the query's rows early, when they are wanted so. The transaction lets no change slip in between. */
  open(request: ViewRequest, onRows?: (rows: BackendMessage[]) => void): Promise<OpenedView>
  /** Runs a script on the objects of views. */
  run(script: string): Promise<void>
}
