/*
 * Shows the row of filter pills in its default and compact sizes.
 */
import { useState } from 'react'
import { SelectedPillRow } from '../../../src/forms/selected-pill-row.tsx'
import type { PillSize } from '../../../src/forms/selected-pill.ts'
import { Stack } from '../../layout.tsx'

const OPTIONS = [
  { id: 'all', label: 'All' },
  { id: 'people', label: 'People' },
  { id: 'companies', label: 'Companies' },
]

export const Sizes = () => (
  <Stack>
    <Filters size="default" />
    <Filters size="compact" />
  </Stack>
)

/**
 * The state is kept in each row, so a choice in one leaves the other as it was. Both start at
 * 'people'.
 */
function Filters({ size }: { size: PillSize }) {
  const [value, setValue] = useState('people')
  return <SelectedPillRow ariaLabel="Filter" options={OPTIONS} value={value} onChange={setValue} size={size} />
}
