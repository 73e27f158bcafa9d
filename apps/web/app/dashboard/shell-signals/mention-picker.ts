import type { MentionToken } from '@zenqo/ui/mentions/pill-element.ts'
import { openCommandPalette } from './signals.ts'

// Text fields borrow the palette to choose whom they mention. One request waits at a time.
let pending: ((token: MentionToken | null) => void) | null = null

function requestMention(mentionCompanies: boolean): Promise<MentionToken | null> {
  resolveMentionPicker(null)
  return new Promise(resolve => {
    pending = resolve
    openCommandPalette({ mode: 'mention', mentionCompanies })
  })
}

/** For fields that mention people. Null when nobody was chosen. */
export const openMentionPicker = () => requestMention(false)
/** For fields that mention people and companies. */
export const openTagPicker = () => requestMention(true)

/** Returns the field that waits. */
export function resolveMentionPicker(token: MentionToken | null): void {
  const resolve = pending
  pending = null
  resolve?.(token)
}
