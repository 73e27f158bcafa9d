import { CARD_HANDLE_COPY } from '@zenqo/contracts/card-handle.ts'
import type { CardAvailability } from '@zenqo/contracts/owner-card.ts'
import { cardLink } from './card-format.ts'

const USERNAME_AVAILABLE = 'Available'
const COPY = {
  characters: 'Letters, numbers, dots and underscores only',
  short: 'At least three characters',
  long: 'Thirty characters at most',
  yours: 'This is your username',
  taken: 'Already taken',
  unchecked: 'Username availability could not be checked. Saving will check it again.',
}
const STATUS_COPY: Partial<Record<CardAvailability['status'], string>> = {
  available: USERNAME_AVAILABLE,
  taken: COPY.taken,
  reserved: COPY.taken,
  unchanged: COPY.yours,
}

/** What is known about the draft's handle. Null while the check is under way. */
export type HandleCheck = CardAvailability | 'failed' | null

export const cleanHandle = (draft: string) => draft.toLowerCase().replace(/[^a-z0-9._]/g, '')

function usernameState(draft: string, current: string, check: HandleCheck): string | null {
  const handle = cleanHandle(draft)
  if (draft.toLowerCase() !== handle) return COPY.characters
  if (handle.length < 3) return COPY.short
  if (handle.length > 30) return COPY.long
  if (handle === current) return COPY.yours
  return check !== 'failed' && check?.handle === handle ? (STATUS_COPY[check.status] ?? null) : null
}

function usernameProblem(handle: string, check: HandleCheck): string | null {
  if (check === 'failed') return COPY.unchecked
  if (check?.handle !== handle || check.status !== 'cooldown') return null
  return check.availableAt
    ? `${CARD_HANDLE_COPY} ${new Date(check.availableAt).toLocaleDateString()}`
    : CARD_HANDLE_COPY
}

/** The line under the field, as a quiet `foot` or as a `problem`, and whether the draft may be saved. */
export function judgeUsername(draft: string, current: string, check: HandleCheck) {
  if (draft === '') return { foot: null, problem: null, canSave: false }
  const handle = cleanHandle(draft)
  const state = usernameState(draft, current, check)
  if (state === null) return { foot: null, problem: usernameProblem(handle, check), canSave: check === 'failed' }
  return {
    foot: handle ? `${state} · ${cardLink(handle)}` : state,
    problem: null,
    canSave: state === USERNAME_AVAILABLE,
  }
}
