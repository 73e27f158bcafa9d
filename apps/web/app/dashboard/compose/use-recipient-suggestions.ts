import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useIdentityDirectory } from '@zenqo/hooks/records/use-identity-directory.ts'
import { getPreferredContactEmail } from '@zenqo/local-db/display/contact.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { columnsOf, type SelectedRow, type Sql, sql } from '@zenqo/local-db/schema/sql.ts'
import { contacts } from '@zenqo/local-db/schema/tables/people/contacts.ts'
import { useState } from 'react'
import { hasName, hasText } from '../search/people-pattern.ts'
import { searchable, wordsOf } from '../search/text-column.ts'
import { type FewPeople, useFewPeople } from '../search/use-few-people.ts'
import type { RecipientChip } from './compose-initial.ts'
import { addressesOf } from './recipients/addresses.ts'

const MAX_SUGGESTIONS = 20
const PATTERN_CHARACTER = /[%_\\]/
const COLUMNS = columnsOf(
  contacts,
  ['id', 'primary_email', 'work_email', 'personal_email', 'full_name', 'photo_url'],
  'c',
)
type ContactRow = SelectedRow<typeof COLUMNS>

export interface RecipientSuggestion {
  id: string
  email: string
  name: string | null
  photoUrl: string | null
  /** Whether the text stands only within words, as "jan" in Kristjan, or has the words in another order. */
  isByChance: boolean
}

const SURNAME_FIRST = /^([^,@]+),\s*([^,@]*)$/
/** "Prof. Dr. Ada Love" */
const TITLES = /^(?:\p{L}{2,}\.\s+)+/u
export const plainName = (name: string): string =>
  nameText(name.trim().replace(TITLES, '').replace(SURNAME_FIRST, '$2 $1'))

/** A name as it is compared: "jae hyun kim" for "Jae-Hyun Kim". */
const nameText = (name: string) => searchable(wordsOf(name).join(' '))

/** Whether "Gallagher, B" can mean this person: a later name is exactly that, and one before it begins so. */
export function isCalled(fullName: string | null, surname: string, given = ''): boolean {
  const name = plainName(fullName ?? '')
  const end = `${name} `.indexOf(` ${nameText(surname)} `)
  return end > 0 && ` ${name.slice(0, end)}`.includes(` ${nameText(given)}`)
}

/**
 * The latest contacts in whose names each typed word begins one, and only if they are too few, others that match. The
 * user's own is read apart, so that each part comes in index order and only as far as it is shown.
 */
function matchingContacts(typed: string, few: FewPeople, { userId, workspaceId }: AccountScope): Sql<ContactRow> {
  // Most contacts have no address, so that cheap test comes before the pattern matches.
  const reachable = sql`SELECT ${COLUMNS}, c.last_touch_at FROM contacts AS c
    WHERE c.user_id = ${userId} AND c.workspace_id = ${workspaceId} AND c.is_archived = false
    AND coalesce(c.primary_email, c.work_email, c.personal_email) IS NOT NULL
    AND (btrim(c.primary_email) <> '' OR btrim(c.work_email) <> '' OR btrim(c.personal_email) <> '')`
  const isNamed = hasName(typed, few.named)
  const texts = sql`c.full_name, c.primary_email, c.work_email, c.personal_email`
  const order = sql`ORDER BY c.last_touch_at DESC NULLS LAST, c.full_name`
  const latest = sql`AND c.is_self = false ${order} LIMIT ${MAX_SUGGESTIONS}`
  return sql`
    SELECT ${COLUMNS} FROM (
      ${reachable} AND (${hasText(texts, typed, null)} OR ${hasName(typed, null)}) AND c.is_self
      UNION ALL (${reachable} AND ${isNamed} ${latest})
      UNION ALL (${reachable} AND ${hasText(texts, typed, few.matching)} AND NOT (${isNamed}) ${latest})
      LIMIT ${MAX_SUGGESTIONS}
    ) AS c ${order}`
}

const BY_CHANCE = 1
const ABBREVIATED = 2

/**
 * How well a contact matches. A name counts more than an address, which may have the query in it by chance: "anna" in
 * adrian@savannagrid.example.
 */
function rankOf(row: ContactRow, query: string): number {
  const typed = searchable(query)
  const addresses = searchable(['', row.primary_email, row.work_email, row.personal_email].join(' '))
  if (` ${searchable(row.full_name)}`.includes(` ${typed}`)) return 4
  if (addresses.includes(` ${typed}`)) return 3

  // Behind a mistyped dot, "example" is the end of most addresses.
  const ownParts = addresses.replace(/\.[^.\s]*(?= |$)/g, '')
  const words = nameText(query).split(' ')
  const name = ` ${nameText(row.full_name)}`
  let end = 0
  const isAbbreviated = words.every(word => (end = name.indexOf(` ${word}`, end) + 1) > 0)
  // With the name twice, the surname can come first.
  const texts = `${name}${name} ${nameText(ownParts)}`
  const before = texts.split(words.join(' ')).slice(0, -1)
  if (isAbbreviated || before.some(text => !/\p{Ll}$/u.test(text))) return ABBREVIATED
  return words.every(word => `${texts} ${addresses}`.includes(word)) ? BY_CHANCE : 0
}

export function useRecipientSuggestions(
  typed: string,
  chosen: readonly Pick<RecipientChip, 'email'>[],
  isOpen: boolean,
) {
  useIdentityDirectory('contacts', isOpen)
  const text = typed.trim()
  const [, surname, given] = SURNAME_FIRST.exec(text) ?? []
  const query = (surname ?? text).trim()
  const hasQuery = query !== ''
  const few = useFewPeople(PATTERN_CHARACTER.test(text) ? '' : text, isOpen)
  const { data, isLoading } = useRows(scope => (hasQuery ? matchingContacts(text, few, scope) : null))
  // While the next lookup runs, the earlier rows that match no worse stay, so that the list doesn't blink at each key.
  const [earlier, setEarlier] = useState({ rows: data, query })
  if (!isLoading && data.length > 0 && data !== earlier.rows) setEarlier({ rows: data, query })
  // A mail that leaves or arrives meanwhile moves nobody under the pointer or the highlight.
  const [shown, setShown] = useState({ text, ids: data.map(({ id }) => id) })
  if (!isLoading && shown.text !== text) setShown({ text, ids: data.map(({ id }) => id) })
  const placeOf = ({ id }: ContactRow) => (shown.ids.includes(id) ? shown.ids.indexOf(id) : shown.ids.length)
  const isKept = (row: ContactRow) =>
    rankOf(row, query) >= Math.max(1, Math.min(ABBREVIATED, rankOf(row, earlier.query)))
  if (!hasQuery) return { suggestions: [], isCurrent: true }

  const taken = new Set(addressesOf(chosen))
  const found = isLoading ? earlier.rows.filter(isKept) : data
  const rows = found.toSorted((left, right) => placeOf(left) - placeOf(right))
  const meant = surname ? rows.filter(row => isCalled(row.full_name, query, given)) : rows
  // Who types "paul" and Enter means no Paula, and with "berg an" no Bergit Andersen.
  const words = [plainName(text), ...plainName(text).split(' ')]
  const countWords = (row: ContactRow) =>
    words.filter(word => ` ${plainName(row.full_name)} `.includes(` ${word} `)).length
  const ranked = meant.toSorted(
    (left, right) => rankOf(right, query) - rankOf(left, query) || countWords(right) - countWords(left),
  )
  const suggestions = ranked.flatMap((row): RecipientSuggestion[] => {
    const email = getPreferredContactEmail({
      primaryEmail: row.primary_email,
      workEmail: row.work_email,
      personalEmail: row.personal_email,
    })?.toLowerCase()
    // Among the earlier rows, the one whose name begins with the text can be missing.
    const isByChance = rankOf(row, query) <= (isLoading ? ABBREVIATED : BY_CHANCE)
    return email && !taken.has(email)
      ? [{ id: row.id, email, name: row.full_name || null, photoUrl: row.photo_url, isByChance }]
      : []
  })
  /** `isCurrent`: they are all that there is for this text. */
  return { suggestions, isCurrent: !isLoading }
}
