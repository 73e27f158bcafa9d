import { isRecord } from '@zenqo/contracts/json.ts'
import type { Row } from '../engine/engine.ts'
import { parseList } from './read-fields.ts'

/** Where a text names a person or a company. */
export interface Mention {
  /** Only of companies. */
  kind?: 'company'
  /** Of a company it is the company's id. */
  contactId: string
  name: string
  offset: number
  length: number
}

/** The same list each time, so that a screen sees that nothing changed. */
const NONE: readonly Mention[] = []

/** `value`: the list, or its JSON. What isn't whole is left out. */
export function parseMentions(value: unknown, company = false): readonly Mention[] {
  const mentions = parseList(value).flatMap((element): Mention[] => {
    if (!isRecord(element)) return []
    const { [company ? 'companyId' : 'contactId']: id, name, offset, length } = element
    if (typeof id !== 'string' || id === '' || typeof name !== 'string' || name === '') return []
    if (typeof offset !== 'number' || offset < 0 || typeof length !== 'number' || length <= 0) return []
    return [{ ...(company && { kind: 'company' }), contactId: id, name, offset, length }]
  })
  return mentions.length > 0 ? mentions : NONE
}

/** All mentions of a note, in their order in the text. */
export function mentionsOf(row: Row): readonly Mention[] {
  const people = parseMentions(row['mentions'])
  const companies = parseMentions(row['company_mentions'], true)
  return companies.length === 0 ? people : [...people, ...companies].sort((a, b) => a.offset - b.offset)
}
