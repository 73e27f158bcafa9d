import { flipSenderName } from '../../rail/flip-sender-name.ts'

/** The From name, else a name made of the address: "ada.lovelace@…" becomes "Ada Lovelace". */
export function senderDisplayName(fromName: string | null | undefined, email: string): string {
  if (fromName?.trim()) return flipSenderName(fromName)
  const words = email
    .split('@', 1)[0]!
    .split(/[._\- ]+/)
    .filter(Boolean)
  return words.map(word => word.charAt(0).toUpperCase() + word.slice(1)).join(' ')
}
