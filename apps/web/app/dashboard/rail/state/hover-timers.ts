import type { Time, Timer } from '@zenqo/contracts/time.ts'
import type { RailState } from './rail-state.ts'

export const HOVER_OPEN_DELAY_MS = 50
const HOVER_CLEAR_DELAY_MS = 120

interface HoverTargets {
  getPreview(): RailState['preview']
  clearPreview(triggerKey: string): void
  /** Hovers preview nothing while this holds. */
  isSuspended(): boolean
}

/** Debounces hovers into previews. At most one timer is pending, however many rows the pointer crosses. */
export function createHoverTimers(time: Time, { getPreview, clearPreview, isSuspended }: HoverTargets) {
  let pending: { triggerKey: string; kind: 'open' | 'clear'; timer: Timer } | null = null
  /** The preview that the pointer keeps open by resting on the rail. */
  let heldKey: string | null = null

  function start(triggerKey: string, kind: 'open' | 'clear', delayMs: number, work: () => void) {
    const timer = time.after(delayMs, () => {
      pending = null
      work()
    })
    pending = { triggerKey, kind, timer }
  }

  function cancelScheduledHover(triggerKey?: string) {
    if (!pending || (triggerKey ?? pending.triggerKey) !== pending.triggerKey) return
    pending.timer.cancel()
    pending = null
  }

  return {
    cancelScheduledHover,
    scheduleHover(triggerKey: string, callback: () => void, delayMs = HOVER_OPEN_DELAY_MS): void {
      cancelScheduledHover()
      if (isSuspended()) return
      if (delayMs <= 0) callback()
      else start(triggerKey, 'open', delayMs, callback)
    },
    /** The pointer entered the rail. */
    holdPreview(): void {
      heldKey = getPreview()?.triggerKey ?? null
      if (pending?.kind === 'clear') cancelScheduledHover()
    },
    /** The pointer left a trigger or, without a key, the rail. */
    releasePreview(triggerKey?: string, delayMs = HOVER_CLEAR_DELAY_MS): void {
      const preview = getPreview()
      if (preview?.sticky) {
        if (triggerKey !== undefined) cancelScheduledHover(triggerKey)
        return
      }
      if (triggerKey === undefined) heldKey = null
      else if (triggerKey === heldKey || (pending && pending.triggerKey !== triggerKey)) return
      // A trigger that was only brushed has cancelled the clearing of the preview before it, so that starts again.
      const wasBrushed = pending?.kind === 'open'
      cancelScheduledHover()
      if (!preview || preview.triggerKey === heldKey) return
      const owner = preview.triggerKey
      if (wasBrushed || (triggerKey ?? owner) === owner) start(owner, 'clear', delayMs, () => clearPreview(owner))
    },
    onRailChange(): void {
      if (getPreview()?.triggerKey !== heldKey) heldKey = null
    },
  }
}
