/*
 * Shows the input empty, filled, invalid, disabled, lower and for files. The values are defaults,
 * so the enabled fields can be edited without any state here.
 */
import { Input } from '../../../src/forms/input.tsx'
import { Stack } from '../../layout.tsx'

export const States = () => (
  <Stack>
    <Input aria-label="Empty" placeholder="ada@example.com" />
    <Input aria-label="Filled" defaultValue="Ada Lovelace" />
    <Input aria-label="Invalid" aria-invalid defaultValue="ada@" />
    <Input aria-label="Disabled" disabled defaultValue="Ada Lovelace" />
    <Input aria-label="Lower" className="h-8 text-sm" placeholder="32 px high" />
    <Input aria-label="File" type="file" />
  </Stack>
)
