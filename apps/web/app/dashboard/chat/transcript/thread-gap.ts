export type ThreadRowKind =
  | 'member'
  | 'attachments'
  | 'stop'
  | 'working'
  | 'prose'
  | 'file'
  | 'card'
  | 'people'
  | 'actions'
  | 'error'

const MEMBER_SIDE: ReadonlySet<ThreadRowKind> = new Set(['member', 'attachments'])

/** The spacing token between two rows, or between two groups of rows. */
export function threadGapToken(previous: ThreadRowKind | undefined, next: ThreadRowKind) {
  if (!previous) return undefined
  if (next === 'stop' || next === 'actions' || next === 'attachments') return 'tight'
  if (next === 'member') return MEMBER_SIDE.has(previous) ? 'tight' : 'turn'
  if (next === 'error' || previous === 'stop' || MEMBER_SIDE.has(previous)) return 'reply'
  return 'block'
}

export function threadGapStyle(previous: ThreadRowKind | undefined, next: ThreadRowKind) {
  const token = threadGapToken(previous, next)
  return { marginTop: token ? `var(--thread-${token})` : '0px' }
}
