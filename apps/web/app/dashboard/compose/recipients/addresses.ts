import { isMailAddress } from '@zenqo/contracts/fields.ts'
import { shownPersonName } from '@zenqo/contracts/shown-names.ts'
import { DraftSaveSchema } from '@zenqo/contracts/operations/mail.ts'
import type { ComposeInitial, RecipientChip } from '../core/compose-initial.ts'

const NAME_AND_ADDRESS = /^([^<]+)<\s*([^\s>]+)\s*>$/
// A quoted name can have commas of its own: "Lovelace, Ada".
const BETWEEN_COMMAS = /(?:"[^"]*"|[^,])+/g
/** A comma belongs to a name if a single word stands on one side of it, as in "Lovelace, Ada". */
const NAMES = /\s*"[^"]*"|\s*[^\s,]+,[^,]+|[^,]+,\s*[^\s,]+(?=\s*(?:,|$))|[^,]+/g
/** A word that may be an address, with the bracket that parts it from its name. */
const WORD = /([<[]\s*)?(?:mailto:)?([^\s"(),:;<>[\]\\]+)/g
/** Marks around a copied address, some of which nobody sees, and what a link has behind it. */
const AROUND_ADDRESS = /^[^\p{L}\p{N}_+]+|\p{Cf}|\?.*$|[^\p{L}\p{M}\p{N}]+$/gu

export const isEmailShaped = (address: string) => isMailAddress(address.trim())

/** Stricter than the shape: a draft with one such chip would be refused as a whole. */
export const isStorable = (chip: RecipientChip) =>
  DraftSaveSchema.shape.to.element.safeParse({ ...chip, email: chip.email.trim() }).success

export const addressesOf = (chips: readonly Pick<RecipientChip, 'email'>[]) =>
  chips.map(({ email }) => email.toLowerCase())

/** Leaves out a name that would show another address than the one that is written to. */
export function toChip({ email, name }: { email: string; name?: string | null | undefined }): RecipientChip {
  const shown = shownPersonName(name, email)
  return shown ? { email, name: shown } : { email }
}

/** Validates nothing, so that a bad address stays visible. */
const parseRecipients = (text: string): RecipientChip[] =>
  (text.match(BETWEEN_COMMAS) ?? []).flatMap(piece => {
    const [, name, address = piece.trim()] = NAME_AND_ADDRESS.exec(piece.trim()) ?? []
    return address ? toChip({ name, email: address.toLowerCase() }) : []
  })

export function parseInitialChips(value: ComposeInitial['to'] = []): RecipientChip[] {
  if (typeof value === 'string') return parseRecipients(value)
  return value.map(toChip)
}

const namesIn = (text: string) =>
  text
    .split(/[;:\r\n]/)
    .flatMap(part => part.match(NAMES) ?? [])
    .map(name => name.replace(/\s+/g, ' ').replace(/^[ ,")\]>]+|[ ,"([<]+$/g, ''))
    .filter(name => /[\p{L}\p{N}]/u.test(name))

/**
 * Reads typed or pasted text. `chips`: everybody whose address is in it, and who is not chosen yet. `rest`: all other
 * words. They have to stay in the field, since a person may be meant.
 */
export function readRecipients(text: string, chosen: readonly RecipientChip[]) {
  const found: RecipientChip[] = []
  const rest: string[] = []
  let end = 0
  for (const { 0: match, 1: bracket, 2: word, index } of text.matchAll(WORD)) {
    const email = word!.replace(AROUND_ADDRESS, '').toLowerCase()
    if (!isEmailShaped(email)) continue
    const before = text.slice(end, index)
    const names = namesIn(before)
    // An address right before one in brackets is the name of that.
    if (bracket && end > 0 && /^[" ]*$/.test(before)) found.pop()
    found.push(toChip({ email, name: bracket && !/,\s*$/.test(before) ? names.pop() : null }))
    rest.push(...names)
    end = index + match.length
  }
  rest.push(...namesIn(text.slice(end)))
  const taken = new Set(addressesOf(chosen))
  const chips: RecipientChip[] = []
  for (const chip of found) {
    if (taken.has(chip.email)) continue
    taken.add(chip.email)
    chips.push(chip)
  }
  return { chips, rest, hasAddress: found.length > 0 }
}
