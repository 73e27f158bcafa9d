const THREAD_FOLD_MIN = 3

/** Thread positions, both ends included. */
export type PositionRange = readonly [start: number, end: number]
export type ThreadFold = { kind: 'fold'; start: number; end: number; count: number }
export type ThreadItem = { kind: 'message'; index: number } | ThreadFold

export interface FoldInput {
  total: number
  isOpen: (index: number) => boolean
  revealed: readonly PositionRange[]
}

/** Covers every position once. Runs of closed messages between the first and the newest fold, unless they are short. */
export function foldThread({ total, isOpen, revealed }: FoldInput): ThreadItem[] {
  const isFoldable = (index: number) =>
    index > 0 && index < total - 1 && !isOpen(index) && !revealed.some(([start, end]) => index >= start && index <= end)
  const items: ThreadItem[] = []
  for (let start = 0; start < total;) {
    let count = 0
    while (isFoldable(start + count)) count++
    const folds = count >= THREAD_FOLD_MIN
    items.push(folds ? { kind: 'fold', start, end: start + count - 1, count } : { kind: 'message', index: start })
    start += folds ? count : 1
  }
  return items
}

export const threadFoldLabel = (count: number, position: 'earlier' | 'later' = 'earlier') =>
  `${count} ${position} ${count === 1 ? 'message' : 'messages'}`

/** The index of the item that shows or hides a position; -1 beyond the thread. */
export const itemIndexOf = (items: readonly ThreadItem[], position: number) =>
  items.findIndex(item => (item.kind === 'fold' ? item.end : item.index) >= position)
