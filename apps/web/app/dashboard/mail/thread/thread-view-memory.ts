import type { PositionRange } from './fold-thread.ts'

const LIMIT = 40

/** Where the user left a thread. Its positions hold only while the thread has the same `total`. */
export interface ThreadView {
  /** The position of the message or fold at the top edge, and how many pixels of it were scrolled away. */
  anchor: number
  scrolledPast: number
  total: number
  expanded: readonly string[]
  revealed: readonly PositionRange[]
}

/** By the id of the message that the reader was opened on, in the order of saving. */
const views = new Map<string, ThreadView>()

export const clearThreadView = (threadKey: string) => void views.delete(threadKey)

export function rememberThreadView(threadKey: string, view: ThreadView): void {
  views.delete(threadKey)
  views.set(threadKey, view)
  for (const oldest of [...views.keys()].slice(0, -LIMIT)) views.delete(oldest)
}

export function recallThreadView(threadKey: string, total: number): ThreadView | null {
  const view = views.get(threadKey)
  return view?.total === total ? view : null
}
