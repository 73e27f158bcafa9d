/*
 * Shows five states of the checkbox, each with its label.
 */
import { Checkbox } from '../../../src/forms/checkbox.tsx'
import { Label } from '../../../src/forms/label.tsx'
import { Stack } from '../../layout.tsx'

/**
 * The index makes the ids, checkbox-0 to checkbox-4, that tie each label to its box. The mixed
 * state is passed as checked without a handler, unlike the ticked ones, which are only initial.
 */
export const States = () => (
  <Stack>
    {(
      [
        ['Can be ticked', {}],
        ['Ticked', { defaultChecked: true }],
        ['Some of them', { checked: 'indeterminate' }],
        ['Disabled', { disabled: true }],
        ['Ticked and disabled', { disabled: true, defaultChecked: true }],
      ] as const
    ).map(([label, state], index) => (
      <div key={label} className="flex items-center gap-2">
        <Checkbox id={`checkbox-${index}`} {...state} />
        <Label htmlFor={`checkbox-${index}`}>{label}</Label>
      </div>
    ))}
  </Stack>
)
