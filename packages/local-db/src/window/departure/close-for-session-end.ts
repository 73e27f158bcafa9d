import { closePreopenedEngine } from '../../engine/opening/preopen.ts'

export interface ClosableMirror {
  userId: string
  /** Whether the server is known to have every change that was made in its store. */
  isSaved(): Promise<boolean>
  /** Returns whether the store can be deleted now without losing anything of the user's. */
  close(preserveUnsentChanges: boolean): Promise<boolean>
}

/** The one that this window opened last. It stays when it has closed, since it knows how that went. */
let lastMirror: ClosableMirror | null = null

export function setLastMirror(mirror: ClosableMirror) {
  lastMirror = mirror
}

/** False also when nobody knows, since this window has not opened the user's store. */
export const isStoreSaved = async (userId: string): Promise<boolean> =>
  lastMirror?.userId === userId && (await lastMirror.isSaved())

/**
 * Closes what this window has open of the local database. True only when it left nothing unsent, or when that doesn't
 * matter. `userId`: whose store is to be deleted then; one that nobody looked into stays.
 */
export async function closeLocalDbForSessionTeardown(preserveUnsentChanges = true, userId?: string): Promise<boolean> {
  const mirror = lastMirror
  const [isDone] = await Promise.all([mirror === null || mirror.close(preserveUnsentChanges), closePreopenedEngine()])
  const isChecked = mirror !== null && (userId === undefined || userId === mirror.userId)
  return isDone && (isChecked || !preserveUnsentChanges)
}
