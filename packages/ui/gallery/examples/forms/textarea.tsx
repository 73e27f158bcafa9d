import { Textarea } from '../../../src/forms/textarea.tsx'
import { Stack } from '../../layout.tsx'

export const States = () => (
  <Stack>
    <Textarea aria-label="Empty" placeholder="What should you remember of this meeting?" />
    <Textarea aria-label="Disabled" disabled defaultValue="Met at the Analytical Society." />
  </Stack>
)
