/*
 * Shows a virtual list of ten thousand rows that are made from their index alone, so no array of
 * people exists. The list asks renderPerson for rows and reports its view through onViewChange,
 * which writes the top person's number below the list.
 */
import { useRef } from 'react'
import { SEMANTIC_ICONS } from '../../../src/icons/semantic-icons.ts'
import { VirtualList } from '../../../src/lists/virtual-list.tsx'
import { HoverActionButton } from '../../../src/rows/hover-action-button.tsx'
import { InteractiveRow } from '../../../src/rows/interactive-row.tsx'
import { RowActionSlot } from '../../../src/rows/row-action-slot.tsx'
import { RowOverflowMenu } from '../../../src/rows/row-overflow-menu.tsx'

const PinGlyph = SEMANTIC_ICONS['action.pin']
/**
 * Kept outside the row, so that rows share one array instead of making a new one with each render.
 */
const ACTIONS = [{ key: 'delete', label: 'Delete', danger: true, onSelect: () => {} }]

export function TenThousandRows() {
  // The list reports its position with every step, so the line is written without rendering the list again.
  const place = useRef<HTMLParagraphElement>(null)
  return (
    <>
      <VirtualList
        ariaLabel="People"
        count={10_000}
        estimatedHeight={44}
        renderItem={renderPerson}
        onViewChange={view => {
          // Indexes count from 0 and people from 1, so index 41 gives "Person 42 is at the top."
          // React gives the paragraph no children, so a later render leaves this text alone.
          if (place.current) place.current.textContent = `Person ${view.top.index + 1} is at the top.`
        }}
        header={<p className="type-caption px-3 pb-2 text-ink-3">Scrolls with the rows</p>}
        className="h-96"
      />
      <p ref={place} className="type-caption mt-3 text-ink-3" />
    </>
  )
}

/**
 * The row's h-11 is 2.75rem, or 44 pixels at a 16-pixel root, which agrees with estimatedHeight;
 * change them together. The age runs from 0d to 27d and starts again, so index 30 shows 2d.
 */
const renderPerson = (index: number) => (
  <InteractiveRow
    activationLabel={`Open person ${index + 1}`}
    onActivate={() => {}}
    className="flex h-11 items-center rounded-md px-3"
  >
    <span className="type-row flex-1">Person {index + 1}</span>
    <RowActionSlot resting={<span className="type-meta text-ink-4">{index % 28}d</span>}>
      <HoverActionButton aria-label="Pin">
        <PinGlyph />
      </HoverActionButton>
      <RowOverflowMenu actions={ACTIONS} />
    </RowActionSlot>
  </InteractiveRow>
)
