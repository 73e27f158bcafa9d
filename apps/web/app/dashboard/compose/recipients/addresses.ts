import { isMailAddress } from '@zenqo/contracts/fields.ts'
import { shownPersonName } from '@zenqo/contracts/shown-names.ts'
import { DraftSaveSchema } from '@zenqo/contracts/operations/mail.ts'
import type { ComposeInitial, RecipientChip } from '../compose-initial.ts'

const NAME_AND_ADDRESS = /^([^<]+)<\s*([^\s>]+)\s*>$/

export const isEmailShaped = (address: string) => isMailAddress(address.trim())

/** Stricter than the shape: a draft with one such chip would be refused as a whole. */
export const isStorable = (chip: RecipientChip) =>
  DraftSaveSchema.shape.to.element.safeParse({ ...chip, email: chip.email.trim() }).success

export const addressesOf = (chips: readonly RecipientChip[]) => chips.map(({ email }) => email.toLowerCase())

const piecesOf = (text: string, separator: RegExp) => text.split(separator).flatMap(piece => piece.trim() || [])

/** The name goes where it would show another address than the one that is written to. */
export function toChip({ email, name }: { email: string; name?: string | null | undefined }): RecipientChip {
  const shown = shownPersonName(name, email)
  return shown ? { email, name: shown } : { email }
}

function namedChip(piece: string): RecipientChip | null {
  const [, name, address] = NAME_AND_ADDRESS.exec(piece) ?? []
  return name && address ? toChip({ name, email: address.toLowerCase() }) : null
}

/** Validates nothing, so that a bad address stays visible. */
export const parseRecipients = (text: string): RecipientChip[] =>
  piecesOf(text, /,/).map(piece => namedChip(piece) ?? { email: piece.toLowerCase() })

export function parseInitialChips(value: ComposeInitial['to'] = []): RecipientChip[] {
  if (typeof value === 'string') return parseRecipients(value)
  return value.map(toChip)
}

/** The addresses in typed or pasted text that are not chips yet. Anything else in it is skipped. */
export function chipsInText(text: string, chosen: readonly RecipientChip[]): RecipientChip[] {
  const taken = new Set(addressesOf(chosen))
  return piecesOf(text, /[,;]/).flatMap(piece => {
    const chip = namedChip(piece) ?? (isEmailShaped(piece) ? { email: piece.toLowerCase() } : null)
    if (!chip || taken.has(chip.email)) return []
    taken.add(chip.email)
    return chip
  })
}
