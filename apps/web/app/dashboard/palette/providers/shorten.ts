import { toStorableText } from '@zenqo/contracts/storable-text.ts'

const MAX_LENGTH = 90

/** One line that fits under a title. */
export function shorten(text: string): string {
  const line = text.trim().replace(/\s+/g, ' ')
  return line.length > MAX_LENGTH ? `${toStorableText(line, MAX_LENGTH - 1)}…` : line
}
