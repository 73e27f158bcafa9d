import type { DispatchResult } from '@zenqo/hooks/local-actions/invoke-descriptor.ts'
import type { IsCurrent } from '../data/use-scope-guard.ts'

/** From contact id to the membership id reserved for it, in the order ticked. */
export type Selection = ReadonlyMap<string, string>

export interface Capacity {
  /** Null while unknown. */
  memberCount: number | null
  memberLimit: number | null
}

export function roomIn({ memberCount, memberLimit }: Capacity): number {
  if (memberLimit === null) return Infinity
  return memberCount === null ? 0 : Math.max(0, memberLimit - memberCount)
}

export function describeSelection(selected: number, capacity: Capacity, networkTotal: number | null): string {
  const { memberCount, memberLimit } = capacity
  const ofNetwork = networkTotal === null ? 'Loading network' : `${networkTotal.toLocaleString()} people`
  const ofLimit = memberCount === null ? 'Checking capacity' : `${memberCount + selected} of ${memberLimit}`
  return `${selected} selected · ${memberLimit === null ? ofNetwork : ofLimit}`
}

export const without = (selection: Selection, contactId: string): Selection =>
  new Map([...selection].filter(([id]) => id !== contactId))

export interface AddSelection {
  addMember: (contactId: string, memberId: string) => Promise<DispatchResult<{ id: string }>>
  onAdded: (contactId: string) => void
  isCurrent: IsCurrent
}

/**
 * Adds people one by one, up to the first failure. Returns the new memberships, or null when the account changed meanwhile.
 */
export async function addSelection(selection: Selection, { addMember, onAdded, isCurrent }: AddSelection) {
  const memberIds: string[] = []
  for (const [contactId, memberId] of selection) {
    if (!isCurrent()) return null
    const result = await addMember(contactId, memberId)
    if (!isCurrent()) return null
    if (!result.ok) {
      const error = result.message || 'Some people could not be added. Your other selections are still here.'
      return { memberIds, error }
    }
    // An undo must not remove somebody who was added elsewhere meanwhile.
    if (result.data.id === memberId) memberIds.push(memberId)
    onAdded(contactId)
  }
  return { memberIds, error: null }
}
