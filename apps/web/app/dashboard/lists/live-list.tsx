import type { AcquisitionDescriptor } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows, type ListQuery } from '@zenqo/hooks/live-read/use-rows.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import type { Glyph } from '@zenqo/ui/icons/glyph.ts'
import { PlaceholderGroup } from '@zenqo/ui/loading/placeholder-group.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useEffect, useState, type ReactNode } from 'react'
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

export interface LiveListProps<Row, Item> {
  ariaLabel: string
  /** Names the list where its place is kept. */
  name: string
  query: ListQuery<Row>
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

/** Rows of the local database, as they are now. Functions must stay the same from one rendering to the next. */
export function LiveList<Row, Item extends { id: string }>({
  ariaLabel,
  name,
  query,
  acquisitions,
  rest,
  read,
  renderRow,
  empty,
  header,
  className,
}: LiveListProps<Row, Item>) {
  const [wantedOffset, setWantedOffset] = useState(0)
  const rows = useRows(scope => query.rows(query.from(scope), sql`LIMIT ${WINDOW_SIZE} OFFSET ${wantedOffset}`), {
    acquisitions,
    window: { key: name, offset: wantedOffset },
    transform: rows => rows.flatMap(row => read(row) ?? []),
  })
  const { data: counted } = useRows(scope => sql<{ total: number }>`SELECT count(*)::int AS total ${query.from(scope)}`)
  const offset = rows.windowOffset ?? 0
  const total = Math.max(counted[0]?.total ?? 0, offset + rows.data.length)

  const isEmpty = rows.data.length === 0 && total === 0
  const hasFailed = isEmpty && rows.error !== null
  usePrimaryViewReady(!rows.isLoading || hasFailed, hasFailed ? 'error' : isEmpty ? 'empty' : 'content')

  useEffect(() => {
    if (rows.error) console.error(`The list "${name}" failed to load.`, rows.error)
  }, [name, rows.error])

  if (hasFailed) {
    const action = (
      <Button variant="secondary" onClick={retry}>
        {COPY.retry}
      </Button>
    )
    return <EmptyState variant="action" icon={empty.icon} title={COPY.failed} body={COPY.reopen} action={action} />
  }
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
