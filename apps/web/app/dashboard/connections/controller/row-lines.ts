/*
 * Writes the short status lines of connected rows from a sync time or a list of scopes.
 */
import type { SettingsAssistants } from '@zenqo/contracts/settings/assistants.ts'

const REACH = [
  ['Read', 'read'],
  ['Write', 'write drafts'],
  ['Discover', 'discover'],
] as const
const AND = new Intl.ListFormat('en-GB')

export function syncedAgo(iso: string | null | undefined, now: number): string {
  // A missing time becomes an empty string, which parses to NaN just as malformed text does.
  const time = Date.parse(iso ?? '')
  if (Number.isNaN(time)) return 'Not synced yet'
  const ago = (count: number, unit: string) => `Synced ${count} ${unit}${count === 1 ? '' : 's'} ago`
  // Each unit is rounded from the one before: 90 minutes is 1.5 hours and reads "2 hours". Times
  // in the future give a negative count and read "just now".
  const minutes = Math.round((now - time) / 60_000)
  if (minutes < 1) return 'Synced just now'
  if (minutes < 60) return ago(minutes, 'minute')
  const hours = Math.round(minutes / 60)
  return hours < 24 ? ago(hours, 'hour') : ago(Math.round(hours / 24), 'day')
}

/** What an AI app may do, such as "Can read and discover". */
export function assistantReach(scopes: readonly string[], catalog: SettingsAssistants['scopeCatalog']): string {
  // Scopes that the catalog doesn't list grant nothing here.
  const granted = new Set(catalog.filter(({ scope }) => scopes.includes(scope)).map(({ group }) => group))
  // Filtering `REACH` fixes the order of the verbs, whatever order the scopes arrive in.
  const verbs = REACH.filter(([group]) => granted.has(group)).map(([, verb]) => verb)
  return verbs.length > 0 ? `Can ${AND.format(verbs)}` : 'No access'
}
