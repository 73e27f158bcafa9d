import type { Stop } from '@zenqo/contracts/time.ts'

/** What a part of this window has to do before its user leaves. */
export interface DeparturePreparation {
  userId: string
  /** First everybody saves, then what was saved is sent. */
  phase: 'save' | 'drain'
  /** Returns whether the user can leave without losing anything. */
  run: () => Promise<boolean>
}

const preparations = new Set<DeparturePreparation>()

export function registerSessionDeparture(preparation: DeparturePreparation): Stop {
  preparations.add(preparation)
  return () => preparations.delete(preparation)
}

/** Prepares this window for the user's departure, one step after the other. False as soon as one can't be done. */
export async function prepareLocalSessionDeparture(userId: string): Promise<boolean> {
  try {
    for (const phase of ['save', 'drain'] as const) {
      const steps = [...preparations].filter(step => step.userId === userId && step.phase === phase)
      for (const step of steps) {
        if (!preparations.has(step) || !(await step.run())) return false
      }
    }
    return true
  } catch {
    return false
  }
}
