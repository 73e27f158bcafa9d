import type { PersonReference } from '@zenqo/contracts/chat/semantic-references.ts'
import { decodeHtmlEntities } from '@zenqo/contracts/html-entities.ts'

const HEADLINE_EVIDENCE = /^headline:\s*/i

export const surfacedName = ({ name }: PersonReference) => decodeHtmlEntities(name)

/** The line under a person's name: their headline, or evidence that quotes it. */
export function surfacedLine({ headline, evidence }: PersonReference): string | null {
  const quoted = decodeHtmlEntities(evidence ?? '').trim()
  const quotedHeadline = HEADLINE_EVIDENCE.test(quoted) ? quoted.replace(HEADLINE_EVIDENCE, '') : ''
  return decodeHtmlEntities(headline ?? '').trim() || quotedHeadline || null
}
