import { isMailAddress } from '@zenqo/contracts/fields.ts'
import { shownPersonName } from '@zenqo/contracts/shown-names.ts'
import { DraftSaveSchema } from '@zenqo/contracts/operations/mail.ts'
import type { ComposeInitial, RecipientChip } from '../compose-initial.ts'

const NAME_AND_ADDRESS = /^([^<]+)<\s*([^\s>]+)\s*>$/
// A quoted name can have separators of its own: "Lovelace, Ada".
const BETWEEN_COMMAS = /(?:"[^"]*"|[^,])+/g
const BETWEEN_SEPARATORS = /(?:"[^"]*"|[^,;])+/g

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

/** The addresses in typed or pasted text that are not chips yet. Anything else in it is skipped. */
export function chipsInText(text: string, chosen: readonly RecipientChip[]): RecipientChip[] {
  const taken = new Set(addressesOf(chosen))
  return piecesOf(text, BETWEEN_SEPARATORS)
    .flatMap(piece => namedChip(piece) ?? bareAddresses(piece))
    .filter(({ email }) => !taken.has(email) && taken.add(email))
}

/** Pasted ones stand in lists, tables and sentences. */
const bareAddresses = (text: string): RecipientChip[] =>
  text
    .split(/\s+/)
    .map(word => ({ email: word.replace(/^[<(]*(?:mailto:)?|[>).]+$/gi, '').toLowerCase() }))
    .filter(({ email }) => isEmailShaped(email))
