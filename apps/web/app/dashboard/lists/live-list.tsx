import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import type { AcquisitionDescriptor } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useMirrorQuery } from '@zenqo/hooks/live-read/use-mirror-query.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import type { Glyph } from '@zenqo/ui/icons/glyph.ts'
import { PlaceholderGroup } from '@zenqo/ui/loading/placeholder-group.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useState, type ReactNode } from 'react'
import { FloatingNotice } from '../../local-data/floating-notice.tsx'
import { usePrimaryViewReady } from '../navigation/primary-view.tsx'
import { UnloadedRow, WINDOW_SIZE, WindowedList } from './windowed-list.tsx'

const COPY = {
  failed: 'This view could not load',
  reopen: 'Try opening this view again.',
  incomplete: 'Some of this list could not load.',
  retry: 'Try again',
}
const PLACEHOLDERS = Array.from({ length: 8 }, (_, index) => <UnloadedRow key={index} index={index} />)

export interface LiveListProps<Item> {
  ariaLabel: string
  /** Names the list where its place is kept. */
  name: string
  /** Reads the rows in their order. $1 is the user, $2 the workspace; the last two are how many rows, and from which on. */
  sql: string
  /** Counts them all as `total`. It has no last two. */
  totalSql: string
  /** From $3 on. */
  params?: readonly unknown[]
  /** The slices that hold them. */
  acquisitions: readonly AcquisitionDescriptor[]
  /** How the reading of the pages after those slices goes. */
  rest?: { error: Error | null; retry: () => void }
  read: (row: Row) => Item | null
  renderRow: (item: Item) => ReactNode
  /** Said when there is nothing. */
  empty: { icon: Glyph; title: string; body: string }
  /** Scrolls with the rows, above them. */
  header?: ReactNode
  className?: string
}

const NO_PARAMS: readonly never[] = []

/** Rows of the local database, as they are now. Functions must stay the same from one rendering to the next. */
export function LiveList<Item extends { id: string }>({
  ariaLabel,
  name,
  sql,
  totalSql,
  params = NO_PARAMS,
  acquisitions,
  rest,
  read,
  renderRow,
  empty,
  header,
  className,
}: LiveListProps<Item>) {
  const scope = useDashboardScope()
  const wanted = [scope?.userId ?? null, scope?.workspaceId ?? null, ...params]
  const [wantedOffset, setWantedOffset] = useState(0)
  const rows = useMirrorQuery<Row, Item>({
    sql,
    params: [...wanted, WINDOW_SIZE, wantedOffset],
    acquisitions,
    window: { key: name, offset: wantedOffset },
    transform: rows => rows.flatMap(row => read(row) ?? []),
  })
  const { data: counted } = useMirrorQuery<{ total: number }>({ sql: totalSql, params: wanted })
  const offset = rows.windowOffset ?? 0
  const total = Math.max(counted[0]?.total ?? 0, offset + rows.data.length)

  const isEmpty = rows.data.length === 0 && total === 0
  const hasFailed = isEmpty && rows.error !== null
  usePrimaryViewReady(!rows.isLoading || hasFailed, hasFailed ? 'error' : isEmpty ? 'empty' : 'content')

  if (hasFailed) return <EmptyState variant="idle" icon={empty.icon} title={COPY.failed} body={COPY.reopen} />
  if (isEmpty && !rows.isLoading) return <EmptyState variant="idle" {...empty} />

  function retry() {
    rest?.retry()
    // A reading that fails again leaves its error standing.
    rows.refetch().catch(() => {})
  }
  const placeholder = (
    <div className={cn('py-2', className)}>
      {header}
      {PLACEHOLDERS}
    </div>
  )
  return (
    <PlaceholderGroup loading={isEmpty} placeholder={placeholder} className="h-full">
      <WindowedList
        ariaLabel={ariaLabel}
        name={name}
        rows={rows.data}
        offset={offset}
        total={total}
        onOffset={setWantedOffset}
        renderRow={renderRow}
        header={header}
        className={className}
      />
      <FloatingNotice isShown={Boolean(rows.error ?? rest?.error)}>
        {COPY.incomplete}
        <Button variant="tertiary" size="sm" onClick={retry}>
          {COPY.retry}
        </Button>
      </FloatingNotice>
    </PlaceholderGroup>
  )
}
