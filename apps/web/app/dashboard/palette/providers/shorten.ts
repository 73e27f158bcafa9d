import { toStorableText } from '@zenqo/contracts/storable-text.ts'

const LONGEST = 90

/** One line that fits under a title. */
export function shorten(text: string): string {
  const line = text.trim().replace(/\s+/g, ' ')
  return line.length > LONGEST ? `${toStorableText(line, LONGEST - 1)}…` : line
}
