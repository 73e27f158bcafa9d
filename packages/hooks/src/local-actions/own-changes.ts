/** The number of the user's latest change of each row in this window. */
const changes = new Map<string, number>()
let count = 0

export function noteOwnChange(rowIds: readonly string[]): void {
  count += 1
  for (const id of rowIds) changes.set(id, count)
}

export const countOwnChanges = (): number => count

/** Whether the user has changed the row in this window since there were that many changes. */
export const hasOwnChangeSince = (rowId: string, former: number): boolean => (changes.get(rowId) ?? 0) > former
