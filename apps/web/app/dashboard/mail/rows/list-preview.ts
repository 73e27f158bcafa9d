import { PREFIX_RE } from '../../mailbox/normalize-subject.ts'

const LETTER_OR_DIGIT = /[\p{L}\p{N}]/u

function stripPrefixes(text: string): string {
  let rest = text.replace(/\s+/g, ' ').trim().toLowerCase()
  while (PREFIX_RE.test(rest)) rest = rest.replace(PREFIX_RE, '')
  return rest
}

function previewRepeatsSubject(subject: string, preview: string): boolean {
  const [start, text] = [stripPrefixes(subject), stripPrefixes(preview)]
  return start !== '' && text.startsWith(start) && !LETTER_OR_DIGIT.test(text.slice(start.length))
}

/** The preview to show after a subject; null when it adds nothing. */
export const listPreview = (subject: string, preview: string | null | undefined): string | null =>
  preview?.trim() && !previewRepeatsSubject(subject, preview) ? preview : null
