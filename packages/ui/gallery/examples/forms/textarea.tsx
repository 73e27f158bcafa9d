/*
 * Shows a textarea that can be filled and a disabled one. The first keeps its text in state; the
 * second has a fixed value and needs no handler.
 */
import { useState } from 'react'
import { Textarea } from '../../../src/forms/textarea.tsx'
import { Stack } from '../../layout.tsx'

export function States() {
  const [note, setNote] = useState('')
  return (
    <Stack>
      <Textarea
        aria-label="Empty"
        placeholder="What should you remember of this meeting?"
        value={note}
        onChange={event => setNote(event.target.value)}
      />
      <Textarea aria-label="Disabled" disabled value="Met at the Analytical Society." />
    </Stack>
  )
}
