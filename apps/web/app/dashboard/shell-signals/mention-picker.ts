import type { MentionToken } from '@zenqo/ui/mentions/pill-element.ts'
import { openCommandPalette } from './signals.ts'

// Text fields borrow the palette to choose whom they mention. One request waits at a time.
let pending: ((choice: MentionToken | string | null) => void) | null = null
/** What was typed to find somebody. */
let query = ''

function requestMention(mentionCompanies: boolean): Promise<MentionToken | string | null> {
  resolveMentionPicker(null)
  return new Promise(resolve => {
    pending = resolve
    openCommandPalette({ mode: 'mention', mentionCompanies })
  })
}

/** For fields that mention people. When nobody was chosen, what was typed instead, or null. */
export const openMentionPicker = () => requestMention(false)
/** For fields that mention people and companies. */
export const openTagPicker = () => requestMention(true)

export function noteMentionQuery(typed: string): void {
  query = typed
}

/** Gives the waiting field what was chosen. With null it gets what was typed, if anything. */
export function resolveMentionPicker(token: MentionToken | null): void {
  const resolve = pending
  const typed = query
  pending = null
  query = ''
  resolve?.(token ?? (typed || null))
}
