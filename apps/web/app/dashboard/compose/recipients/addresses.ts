import { isMailAddress } from '@zenqo/contracts/fields.ts'
import { shownPersonName } from '@zenqo/contracts/shown-names.ts'
import { DraftSaveSchema } from '@zenqo/contracts/operations/mail.ts'
import type { ComposeInitial, RecipientChip } from '../compose-initial.ts'

const NAME_AND_ADDRESS = /^([^<]+)<\s*([^\s>]+)\s*>$/
// A quoted name can have separators of its own: "Lovelace, Ada".
const BETWEEN_COMMAS = /(?:"[^"]*"|[^,])+/g
// Between semicolons, a name can have commas.
const BETWEEN_SEMICOLONS = /(?<![^;])[^;<>"@\t]+<[^<>]*>(?=\s*(?:;|$(?<=;.*)))/
// Without quotes, "Lovelace, Ada" is one person where either part is a single word.
const BETWEEN_EITHER =
  /\s*(?:[^\s,;<>"@]+,[^,;<>"@\t]+|[^,;<>"@\t]+,\s*[^\s,;<>"@]+\s*)(?:<[^<>]*>|(?=[,;\t]|$))|(?:"[^"]*"|[^,;\t])+/
const BETWEEN_SEPARATORS = new RegExp(`${BETWEEN_SEMICOLONS.source}|${BETWEEN_EITHER.source}`, 'g')
const ADDRESS_LIKE = /[^\s/]@\S/
/** What copied text has besides its addresses: marks that nobody sees, and the links that "a@b.example" has become. */
const UNSEEN =
  /[\u00ad\u200b\u200e\u200f\u202a-\u202e\u2060\u2066-\u2069]|<mailto:[^<>]*>(?<=@[^\s<>]+<[^<>]*>)|(?<=<)mailto:/gi
/** "To: Ada <ada@x.example>" */
const LABEL = /^\p{L}+:\s*/u
const AROUND_ADDRESS = /^[^\p{L}\p{N}_+]*(?:mailto:)?|\?.*$|[^\p{L}\p{M}\p{N}]+$/giu
const ADDRESS_TITLE =
  /(?:^|[\t,;|])[\s"]*(?:(?!no )\p{L}+ )?(?:e-?)?mail(?:s|[ -]?add?ress\p{L}*)?:?[\s"]*(?:$|[\t,;|])/iu
/** "bo@x.example and Ada <ada@x.example>" */
const ADDRESS_IN_NAME = /@\S+\.\S+\s+[^\s<>]/

/** Web pages show a name above its address. Unless that has all of it, somebody else may be meant. */
function isNameOf(line: string, address = '') {
  const words = line.toLowerCase().match(/[^\s,-]+/g) ?? []
  const parts = address.toLowerCase().split(/[^\p{L}]+/u)
  const isWhole = words.every(word => parts.includes(word)) || parts[0] === words.join('')
  return isEmailShaped(address) && words.length > 1 && isWhole
}

export const isEmailShaped = (address: string) => isMailAddress(address.trim())

/** Stricter than the shape: a draft with one such chip would be refused as a whole. */
export const isStorable = (chip: RecipientChip) =>
  DraftSaveSchema.shape.to.element.safeParse({ ...chip, email: chip.email.trim() }).success

export const addressesOf = (chips: readonly Pick<RecipientChip, 'email'>[]) =>
  chips.map(({ email }) => email.toLowerCase())

const piecesOf = (text: string, pieces: RegExp) => (text.match(pieces) ?? []).flatMap(piece => piece.trim() || [])

/** The name goes where it would show another address than the one that is written to. */
export function toChip({ email, name }: { email: string; name?: string | null | undefined }): RecipientChip {
  const shown = shownPersonName(name?.trim().replace(/^"(.*)"$/, '$1'), email)
  return shown ? { email, name: shown } : { email }
}

function namedChip(piece: string): RecipientChip | null {
  const [, name, address] = NAME_AND_ADDRESS.exec(piece) ?? []
  return name && address ? toChip({ name, email: address.toLowerCase() }) : null
}

/** Validates nothing, so that a bad address stays visible. */
export const parseRecipients = (text: string): RecipientChip[] =>
  piecesOf(text, BETWEEN_COMMAS).map(piece => namedChip(piece) ?? { email: piece.toLowerCase() })

export function parseInitialChips(value: ComposeInitial['to'] = []): RecipientChip[] {
  if (typeof value === 'string') return parseRecipients(value)
  return value.map(toChip)
}

/**
 * Reads typed or pasted text. `chips`: whom it names by an address, and who is not chosen yet. `rest`: the pieces that
 * name nobody by one. They have to stay in the field, since a person may be meant.
 */
export function readRecipients(text: string, chosen: readonly RecipientChip[]) {
  const found: RecipientChip[] = []
  const lines = text
    .replace(UNSEEN, '')
    .split(/[\r\n]+/)
    .filter(line => line.trim() !== '')
    .filter((line, index, all) => line.includes('@') || !isNameOf(line, all[index + 1]))
  const first = (lines[0] ?? '').trimEnd()
  /** A list of people in several lines, and no table. */
  const isWrapped = /[,;] /.test(first) && /[,;]$/.test(first)
  const rest = lines.flatMap((line, index) => {
    // A table's first row. One without such a title can be a person whose address is missing.
    if (index === 0 && lines.length > 1 && !line.includes('@') && ADDRESS_TITLE.test(line)) return []
    const before = found.length
    const left = line.replace(BETWEEN_SEPARATORS, piece => {
      const { chips, unread } = readPiece(piece.trim().replace(LABEL, ''))
      found.push(...chips)
      if (chips.length > 0) return `;${unread};`
      // The comma behind it separates people, and the one in "bo@acme,example" is a mistyped dot.
      const isWholeName = /[\s,]/.test(piece.trim()) && !piece.includes('@') && !line.includes('\t')
      return isWholeName ? `;${piece};` : piece
    })
    const pieces = left.split(';').flatMap(piece => piece.replace(/\s+/g, ' ').replace(/^[ ,]+|[ ,]+$/g, '') || [])
    // What else is in a table's row is about the same person. In a list, names stand right before their addresses.
    const count = found.length - before
    const isRow = lines.length > 1 && count === 1 && !found.at(-1)!.name && !isWrapped
    return isRow || (count > 0 && line.includes('\t')) ? pieces.filter(piece => ADDRESS_LIKE.test(piece)) : pieces
  })
  const taken = new Set(addressesOf(chosen))
  const chips = found.filter(({ email }) => !taken.has(email) && taken.add(email))
  return { chips, rest, hasAddress: found.length > 0 }
}

/** Pasted addresses stand in lists, tables and sentences. What has an "@" and is no address is mistyped. */
function readPiece(piece: string): { chips: RecipientChip[]; unread: string } {
  const named = namedChip(piece)
  if (named && isEmailShaped(named.email) && !ADDRESS_IN_NAME.test(piece)) return { chips: [named], unread: '' }
  // A name stands before its address, or behind it in brackets. What else is behind it names another person.
  const words = piece
    .replace(/\([^()@]*\)/g, ' ')
    .split(/\s+/)
    .map(word => word.replace(AROUND_ADDRESS, ''))
  const last = words.findLastIndex(isEmailShaped)
  return {
    chips: words.flatMap(word => (isEmailShaped(word) ? [{ email: word.toLowerCase() }] : [])),
    unread: words.filter((word, at) => at > last || (ADDRESS_LIKE.test(word) && !isEmailShaped(word))).join(' '),
  }
}
