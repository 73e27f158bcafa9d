import type { CommandSelection } from '@zenqo/command-kit/command.ts'
import type { Stop } from '@zenqo/contracts/time.ts'

// What the user has selected on whichever screen they are, for the commands and the assistant to act on.
const listeners = new Set<(selection: CommandSelection | null) => void>()
let current: CommandSelection | null = null

export const getCurrentSelection = (): CommandSelection | null => current

/** Null once the selection goes away. */
export function publishSelection(selection: CommandSelection | null): void {
  current = selection
  for (const listener of listeners) listener(selection)
}

export function subscribeSelection(listener: (selection: CommandSelection | null) => void): Stop {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
