import { memo, type ReactNode } from 'react'
import { ChatMessage } from '../message/chat-message.tsx'
import type { Presentation, TranscriptEntry } from './message-view.ts'
import { threadGapStyle, type ThreadRowKind } from './thread-gap.ts'
import { ThreadRows, type ThreadRow } from './thread-rows.tsx'
import { SKIPPED_OUT_OF_SIGHT, useSkippedOutOfSight } from './use-skipped-out-of-sight.ts'

/** A streamed word renders one block, however long the conversation is. An entry never changes its block. */
const ENTRIES_PER_BLOCK = 8

interface ThreadGroupProps {
  /** The kind of its first row. */
  lead: ThreadRowKind
  /** The kind of the last row above it. */
  after: ThreadRowKind | undefined
  turnId?: string
  children: ReactNode
}

export const ThreadGroup = ({ lead, after, turnId, children }: ThreadGroupProps) => (
  <div data-thread-group={lead} data-chat-turn-id={turnId} style={threadGapStyle(after, lead)}>
    {children}
  </div>
)

const leadOf = ({ message }: TranscriptEntry): ThreadRowKind => (message.role === 'user' ? 'member' : 'prose')

/** The kind of an entry's last row. */
export function trailOf(entry: TranscriptEntry | undefined, isLast = false): ThreadRowKind | undefined {
  if (!entry) return undefined
  if (entry.message.role === 'user') return entry.stop ? 'stop' : 'member'
  return isLast ? 'actions' : 'prose'
}

interface EntryGroupsProps {
  entries: readonly TranscriptEntry[]
  presentation: Presentation
}

export function EntryGroups({ entries, presentation }: EntryGroupsProps) {
  const blocks = []
  for (let start = 0; start < entries.length; start += ENTRIES_PER_BLOCK) {
    const end = start + ENTRIES_PER_BLOCK
    blocks.push(
      <Block
        key={start}
        entries={entries.slice(start, end)}
        presentation={presentation}
        after={trailOf(entries[start - 1])}
        isLast={end >= entries.length}
      />,
    )
  }
  return blocks
}

interface BlockProps extends EntryGroupsProps {
  after: ThreadRowKind | undefined
  isLast: boolean
}

const isSameEntry = (a: TranscriptEntry, b: TranscriptEntry | undefined) =>
  a.id === b?.id && a.message === b.message && a.callbacks === b.callbacks && a.body === b.body && a.stop === b.stop

const isSameBlock = (a: BlockProps, b: BlockProps) =>
  a.presentation === b.presentation &&
  a.after === b.after &&
  a.isLast === b.isLast &&
  a.entries.length === b.entries.length &&
  a.entries.every((entry, index) => isSameEntry(entry, b.entries[index]))

const Block = memo(function Block({ entries, presentation, after, isLast }: BlockProps) {
  const ref = useSkippedOutOfSight(!isLast)
  // The gap stays outside, or the block would cover the controls that hang below the answer above it.
  return (
    <div ref={ref} className={`flow-root ${SKIPPED_OUT_OF_SIGHT}`} style={threadGapStyle(after, leadOf(entries[0]!))}>
      {entries.map((entry, index) => (
        <EntryGroup
          key={entry.id}
          {...entry}
          presentation={presentation}
          after={trailOf(entries[index - 1])}
          isLast={isLast && index === entries.length - 1}
        />
      ))}
    </div>
  )
}, isSameBlock)

const EntryGroup = memo(function EntryGroup(props: TranscriptEntry & Omit<BlockProps, 'entries'>) {
  const { id, message, callbacks, body, stop, presentation, after, isLast } = props
  const node = (
    <ChatMessage
      message={message}
      callbacks={callbacks}
      presentation={presentation}
      latest={isLast}
      memberBody={body}
    />
  )
  if (message.role !== 'user') {
    return (
      <ThreadGroup lead="prose" after={after} turnId={id}>
        {node}
      </ThreadGroup>
    )
  }
  const rows: ThreadRow[] = [{ key: 'member', kind: 'member', node }]
  if (stop) rows.push({ key: 'stop', kind: 'stop', node: stop })
  return (
    <ThreadGroup lead="member" after={after} turnId={id}>
      <ThreadRows rows={rows} />
    </ThreadGroup>
  )
})
