/*
 * Shows the segmented control in its default look, as pills and as compact pills.
 */
import { useState } from 'react'
import { SegmentedControl, type SegmentedControlProps } from '../../../src/forms/segmented-control.tsx'

const OPTIONS = [
  { id: 'system', label: 'System' },
  { id: 'light', label: 'Light' },
  { id: 'dark', label: 'Dark' },
]

export const Segmented = () => <Theme />
export const Pills = () => <Theme variant="pills" />
export const CompactPills = () => <Theme variant="pills" size="compact" />

/**
 * Each example has its own choice. The props come last, so they could replace even the value and
 * its handler.
 */
function Theme(props: Partial<SegmentedControlProps<string>>) {
  const [value, setValue] = useState('light')
  return <SegmentedControl ariaLabel="Theme" options={OPTIONS} value={value} onChange={setValue} {...props} />
}
