/*
 * Renders the people at one spot as a header with an optional back button and notice, followed by
 * the rows. Long plain lists go through VirtualList, others are rendered in full by section. Each
 * row reports hovering to the view's owner and opens the contact's profile in the rail when
 * selected.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { VirtualList } from '@zenqo/ui/lists/virtual-list.tsx'
import { usePrepareContacts } from '../rail/contact-preparation.ts'
import { useContextPanelDispatch } from '../rail/context-panel.tsx'
import { ResultsListRow } from '../rail/results-list-row.tsx'
import type { PanelProps, PlaceRow, PlaceView } from '../rail/views.ts'
import { mapContactPanelView } from './place/map-tile-intents.ts'
import { listRows } from './place/list-rows.ts'

/** A single unnamed section with more rows than this is windowed. */
const WINDOW_FROM = 80
/**
 * An estimate for the virtual list, to be kept near the real height of a row.
 */
const ROW_HEIGHT_PX = 64

/** The people at one spot of the map. */
export function PlacePanel({ view }: PanelProps<PlaceView>) {
  const { title, subline, notice, backLabel, onBack } = view
  return (
    <div className="flex h-full flex-col">
      <header className="flex flex-col items-start gap-1 px-5 pt-[var(--rail-top-inset,20px)] pb-3">
        {backLabel && onBack && (
          <Button variant="tertiary" size="sm" className="-ml-2.5 font-medium" onClick={() => onBack()}>
            ‹ {backLabel}
          </Button>
        )}
        <h2 className="type-title-3">{title}</h2>
        <p className="type-secondary text-ink-3">{subline}</p>
        {notice && <Notice {...notice} />}
      </header>
      <People view={view} />
    </div>
  )
}

/**
 * The button needs both a label and a handler; with one of them missing, only the text shows.
 */
const Notice = ({ text, actionLabel, onAction }: NonNullable<PlaceView['notice']>) => (
  <div className="type-caption mt-2 flex min-h-9 items-center gap-2 self-stretch rounded-md bg-surface-1 py-1 pr-1 pl-3">
    <p role="status" className="flex-1 text-ink-2">
      {text}
    </p>
    {actionLabel && onAction && (
      <Button variant="tertiary" size="sm" onClick={() => onAction()}>
        {actionLabel}
      </Button>
    )}
  </div>
)

function People({ view: { title, sections, onRowHover } }: { view: PlaceView }) {
  // Several sections, or a single one with a heading, give an empty array here and so never take
  // the windowed branch, however long they are.
  const rows = sections.length === 1 && !sections[0]!.heading ? sections[0]!.rows : []
  // 80 rows are still rendered in full; 81 are windowed.
  if (rows.length > WINDOW_FROM) {
    return (
      <VirtualList
        ariaLabel={title}
        className="min-h-0 flex-1 px-3"
        count={rows.length}
        estimatedHeight={ROW_HEIGHT_PX}
        renderItem={index => <Row row={rows.at(index)!} onHover={onRowHover} />}
      />
    )
  }
  return (
    <div className="min-h-0 flex-1 overflow-y-auto px-3 pb-3">
      {sections.map((section, index) => (
        <section key={index} aria-label={section.heading ?? undefined}>
          {section.heading && <h3 className="type-eyebrow px-2 pt-4 pb-2 text-ink-3 uppercase">{section.heading}</h3>}
          {listRows(section.rows).map(row => (
            <Row key={row.key} row={row} onHover={onRowHover} />
          ))}
        </section>
      ))}
    </div>
  )
}

/**
 * Hovering passes the row on entry and null on leaving, so the owner holds at most the row under
 * the pointer.
 */
function Row({ row, onHover }: { row: PlaceRow; onHover: PlaceView['onRowHover'] }) {
  const { drillDown } = useContextPanelDispatch()
  const { contactId: id, name, photoUrl, title, subtitle } = row
  usePrepareContacts([id])
  function open() {
    // Clears the hover by hand, since a row that is removed under the pointer gets no leave event
    // and its highlight would stay.
    onHover?.(null)
    drillDown(mapContactPanelView({ id, fullName: name, photoUrl }))
  }
  return (
    <div onPointerEnter={() => onHover?.(row)} onPointerLeave={() => onHover?.(null)}>
      <ResultsListRow item={{ kind: 'contact', id, name, photoUrl, title, subtitle }} onSelect={open} />
    </div>
  )
}
