import type { Stop } from '@zenqo/contracts/time.ts'

/** A window, or a part of a thread's reader, that can hold a draft or would open it again. */
interface DraftHolder {
  /** Returns false when it holds the draft and can't save it now. */
  save(draftId: string): Promise<boolean>
  letGo(draftId: string): void
}

const holders = new Set<DraftHolder>()

export function registerDraftHolder(holder: DraftHolder): Stop {
  holders.add(holder)
  return () => void holders.delete(holder)
}

/** Lets every holder save its last edits and forget the draft. */
export function letGoOfDraft(draftId: string): void {
  for (const holder of holders) holder.letGo(draftId)
}

/** Returns false when its holder can't save it now. */
export const saveHeldDraft = async (draftId: string): Promise<boolean> =>
  (await Promise.all([...holders].map(holder => holder.save(draftId)))).every(Boolean)

/**
 * Frees a draft for another composer: with two, one would send or save the text that the other has replaced. Returns
 * false when its holder has to keep it.
 */
export async function takeOverDraft(draftId: string): Promise<boolean> {
  if (!(await saveHeldDraft(draftId))) return false
  // All at once, or a reader could open it again in between.
  letGoOfDraft(draftId)
  return true
}
