/*
 * Shows the mention editor above a reader of the same value. The editor starts from NOTE and
 * reports its changes through onChange to state, from which MentionRender draws the result.
 */
import { useState } from 'react'
import { MentionInput } from '../../../src/mentions/mention-input.tsx'
import { MentionRender } from '../../../src/mentions/mention-render.tsx'
import { EMPTY_VALUE, type MentionValue } from '../../../src/mentions/mention-value.ts'
import type { MentionToken } from '../../../src/mentions/pill-element.ts'
import { Stack } from '../../layout.tsx'

const TOKENS: MentionToken[] = [
  { contactId: '1', name: 'Ada Lovelace', photoUrl: null },
  { contactId: '2', name: 'Babbage & Co', photoUrl: null, kind: 'company' },
]
const NOTE: MentionValue = {
  plainText: 'Met @Ada Lovelace of @Babbage & Co in London.\nShe knows everyone there.',
  mentions: [
    { contactId: '1', name: 'Ada Lovelace', offset: 4, length: 13 },
    { kind: 'company', contactId: '2', name: 'Babbage & Co', offset: 21, length: 13 },
  ],
}

/** "@" mentions the one and then the other. */
export const WrittenAndRead = () => {
  // Starts as NOTE, so that the reader matches the editor before the first change. The number of
  // mentions picks the next token: 2 % 2 gives the first, then 3 % 2 the second.
  const [value, setValue] = useState(NOTE)
  return (
    <Stack>
      <MentionInput
        ariaLabel="Note"
        className="min-h-20 rounded-lg border border-hairline-strong p-3"
        submitOnEnter={false}
        defaultValue={NOTE}
        onChange={setValue}
        onRequestPicker={async () => TOKENS[value.mentions.length % 2] ?? null}
      />
      <MentionRender as="p" value={value} onMentionClick={() => {}} />
    </Stack>
  )
}

export const Empty = () => (
  <MentionInput
    ariaLabel="Empty note"
    defaultValue={EMPTY_VALUE}
    placeholder="Write a note, @ mentions someone"
    className="rounded-lg border border-hairline-strong p-3"
  />
)

export const Disabled = () => <MentionInput ariaLabel="Closed note" defaultValue={NOTE} disabled />
