import type { ReactNode } from 'react'
import { threadGapStyle, type ThreadRowKind } from './thread-gap.ts'

export interface ThreadRow {
  key: string
  kind: ThreadRowKind
  node: ReactNode
}

/** `after` is the kind of the row before the first one. */
export function ThreadRows({ rows, after }: { rows: readonly ThreadRow[]; after?: ThreadRowKind }) {
  return rows.map(({ key, kind, node }, index) => (
    <div key={key} data-thread-row={kind} style={threadGapStyle(rows[index - 1]?.kind ?? after, kind)}>
      {node}
    </div>
  ))
}
