/*
 * Shows rows that can be activated as a whole and also hold actions of their own. Activating a row
 * stores its name in opened, and that one value both marks the row as selected and fills the
 * caption below. The menu's actions have empty handlers.
 */
import { useState } from 'react'
import { SEMANTIC_ICONS } from '../../../src/icons/semantic-icons.ts'
import { HoverActionButton } from '../../../src/rows/hover-action-button.tsx'
import { InteractiveRow } from '../../../src/rows/interactive-row.tsx'
import { RowActionSlot } from '../../../src/rows/row-action-slot.tsx'
import { RowOverflowMenu } from '../../../src/rows/row-overflow-menu.tsx'

const PinGlyph = SEMANTIC_ICONS['action.pin']
const EditGlyph = SEMANTIC_ICONS['action.edit']
const DeleteGlyph = SEMANTIC_ICONS['action.delete']
/**
 * Each name is a React key and the value compared with opened, so a duplicate would mark two rows
 * at once.
 */
const NAMES = ['Ada Lovelace', 'Mary Somerville', 'Charles Babbage']

/**
 * Rows are li elements because they stand in a ul. Their labels include the name, so that "Pin Ada
 * Lovelace" and "Pin Mary Somerville" can be told apart by someone who doesn't see the row.
 */
export function WithActions() {
  // "Nobody" isn't in NAMES, so no row starts out selected and the caption reads "Nobody is open."
  // until the first activation.
  const [opened, setOpened] = useState('Nobody')
  return (
    <>
      <ul>
        {NAMES.map(name => (
          <InteractiveRow
            key={name}
            as="li"
            selected={name === opened}
            activationLabel={`Open ${name}`}
            onActivate={() => setOpened(name)}
            className="flex h-11 items-center rounded-md px-3"
          >
            <span className="type-row flex-1">{name}</span>
            <RowActionSlot resting={<span className="type-meta text-ink-4">2d</span>}>
              <HoverActionButton aria-label={`Pin ${name}`}>
                <PinGlyph />
              </HoverActionButton>
              <RowOverflowMenu
                actions={[
                  { key: 'edit', label: 'Edit', icon: EditGlyph, onSelect: () => {} },
                  { key: 'merge', label: 'Merge', disabled: true, onSelect: () => {} },
                  { key: 'delete', label: 'Delete', icon: DeleteGlyph, danger: true, onSelect: () => {} },
                ]}
              />
            </RowActionSlot>
          </InteractiveRow>
        ))}
      </ul>
      <p className="type-caption mt-3 text-ink-3">{opened} is open.</p>
    </>
  )
}

/**
 * As a button, the first row is named by its own text, so it gets no activationLabel.
 */
export const AsButtonAndDisabled = () => (
  <>
    <InteractiveRow as="button" onActivate={() => {}} className="type-row h-11 rounded-md px-3">
      The row itself is a button
    </InteractiveRow>
    <InteractiveRow disabled onActivate={() => {}} className="type-row flex h-11 items-center rounded-md px-3">
      Disabled
    </InteractiveRow>
  </>
)
