import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { shellContextSchema } from '@zenqo/contracts/session/shell-context.ts'
import { z } from 'zod'
import { ADMISSION_KEY } from './admission-key.ts'

// The last admission to the dashboard, so that the next start can open it before the server has answered.

/** Holds the id of the last session that was rejected. No window saves or trusts an admission of it again. */
export const SESSION_REJECTION_KEY = 'zenqo.local-shell.rejected-session.v1'
/** Notifies this window that the saved admission was removed. The other windows see their storage change. */
export const ADMISSION_CHANGED_EVENT = 'zenqo:local-shell-admission'

export type SavedAdmission = z.infer<typeof savedAdmissionSchema>
export const savedAdmissionSchema = z.object({
  context: shellContextSchema,
  /** The local database that goes with it. */
  databaseName: z.string().min(1),
  /** The least that this database must have. */
  schemaVersion: z.number().int().positive(),
})

export function readSavedAdmission(): SavedAdmission | null {
  return parseJsonAs(savedAdmissionSchema, read(ADMISSION_KEY))
}

export const rejectedSession = (): string | null => read(SESSION_REJECTION_KEY)

/** False when it wasn't saved, as that of a rejected session. */
export function saveAdmission(admission: SavedAdmission): boolean {
  if (rejectedSession() === admission.context.sessionId) return false
  const checked = savedAdmissionSchema.safeParse(admission)
  if (!checked.success) return false
  return tryStorage(() => localStorage.setItem(ADMISSION_KEY, JSON.stringify(checked.data)))
}

/** Forgets the admission, and its session for good. Returns which one that was, `sessionId` or the saved one. */
export function rejectSavedAdmission(sessionId?: string): string | null {
  const rejected = sessionId ?? readSavedAdmission()?.context.sessionId ?? null
  tryStorage(() => {
    localStorage.removeItem(ADMISSION_KEY)
    if (rejected !== null) localStorage.setItem(SESSION_REJECTION_KEY, rejected)
  })
  notifyChange()
  return rejected
}

/** Forgets the admission alone: the session can be admitted again. */
export function forgetSavedAdmission(): void {
  tryStorage(() => localStorage.removeItem(ADMISSION_KEY))
  notifyChange()
}

const notifyChange = () => void window.dispatchEvent(new Event(ADMISSION_CHANGED_EVENT))

function read(key: string): string | null {
  let text: string | null = null
  tryStorage(() => (text = localStorage.getItem(key)))
  return text
}

/** Returns whether the storage did it. */
export function tryStorage(work: () => void): boolean {
  try {
    work()
    return true
  } catch {
    return false
  }
}
