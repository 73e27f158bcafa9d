/** "Lovelace, Ada" becomes "Ada Lovelace". */
export function flipSenderName(name: string): string {
  const comma = name.indexOf(',')
  return comma < 0 ? name.trim() : `${name.slice(comma + 1).trim()} ${name.slice(0, comma).trim()}`.trim()
}
