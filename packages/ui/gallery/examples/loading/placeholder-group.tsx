/*
 * Shows placeholder rows alone and then swapped with the content they stand for. Both views draw
 * one row per name in ROWS, so they have the same number of rows.
 */
import { useState } from 'react'
import { Button } from '../../../src/buttons/button.tsx'
import { PlaceholderGroup } from '../../../src/loading/placeholder-group.tsx'
import { PlaceholderBar, PlaceholderTile } from '../../../src/loading/placeholder-shapes.tsx'
import { placeholderWidth } from '../../../src/loading/placeholder-widths.ts'
import { Stack } from '../../layout.tsx'

const ROWS = ['Ada Lovelace', 'Mary Somerville', 'Charles Babbage', 'Augustus De Morgan']

export const Shapes = () => <PlaceholderRows />

/**
 * Rows in both views are h-11, and four of them make 4 × 2.75rem = 11rem, which is the group's
 * min-h-44. The minimum has to follow when names are added or the row height changes.
 */
export function LoadingAndLoaded() {
  const [loading, setLoading] = useState(false)
  return (
    <Stack>
      <Button className="self-start" variant="secondary" onClick={() => setLoading(!loading)}>
        {loading ? 'Finish loading' : 'Load again'}
      </Button>
      <PlaceholderGroup loading={loading} placeholder={<PlaceholderRows />} className="min-h-44">
        {ROWS.map(name => (
          <p key={name} className="type-row flex h-11 items-center">
            {name}
          </p>
        ))}
      </PlaceholderGroup>
    </Stack>
  )
}

/**
 * Widths are looked up by column and row index, not by name. The components above can use this
 * constant because they read it only when they render, after the module has loaded.
 */
const PlaceholderRows = () =>
  ROWS.map((name, index) => (
    <div key={name} className="flex h-11 items-center gap-3">
      <PlaceholderTile size={28} />
      <PlaceholderBar width={placeholderWidth('inboxSender', index)} />
      <PlaceholderBar width={placeholderWidth('inboxSubject', index)} tone="secondary" />
      <PlaceholderBar width={placeholderWidth('inboxTime', index)} tone="secondary" size="meta" className="ml-auto" />
    </div>
  ))
