import type { Note } from '@zenqo/local-db/display/note.ts'
import { type Mention, type MentionValue, TRIGGER_CHAR } from '@zenqo/ui/mentions/mention-value.ts'

/** A stored note as the editor takes it. Mentions that no longer match the text become plain text. */
export function editableNote(note: Pick<Note, 'content' | 'contentPlain' | 'mentions'>): MentionValue {
  const plainText = note.contentPlain ?? note.content
  const mentions: Mention[] = []
  let end = 0
  for (const mention of note.mentions.toSorted((a, b) => a.offset - b.offset)) {
    const { contactId, name, offset, length } = mention
    if (!contactId || !name || !Number.isInteger(offset) || offset < end) continue
    if (length !== name.length + 1 || !plainText.startsWith(TRIGGER_CHAR + name, offset)) continue
    mentions.push(mention)
    end = offset + length
  }
  return { plainText, mentions }
}

/** The fields that creating and updating a note share. */
export const noteFields = ({ plainText, mentions }: MentionValue) => ({
  content: plainText,
  contentPlain: plainText,
  mentions: mentions.filter(({ kind }) => kind !== 'company'),
  companyMentions: mentions
    .filter(({ kind }) => kind === 'company')
    .map(({ contactId: companyId, name, offset, length }) => ({ companyId, name, offset, length })),
})
