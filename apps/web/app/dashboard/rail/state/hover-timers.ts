import type { Time, Timer } from '@zenqo/contracts/time.ts'
import { REST_MS } from '../rest-time.ts'
import type { RailState } from './rail-state.ts'
import { createRestedPreview, type Preview } from './rested-preview.ts'

export const HOVER_OPEN_DELAY_MS = 50
const HOVER_CLEAR_DELAY_MS = 120
/** Lets the pointer cross the gap to the rail, or come back to the page. */
const RAIL_CLOSE_DELAY_MS = 2000

interface HoverTargets {
  getRail(): RailState
  showPreview(preview: Preview): void
  clearPreview(triggerKey: string): void
  /** Whether a preview with nothing under it takes its room from the page. */
  isBesidePage(): boolean
  /** Hovers preview nothing while this holds. */
  isSuspended(): boolean
  /** Whether the user would miss a button, or lose a menu, if the page moved. */
  isPageInUse(): boolean
}

/** Debounces hovers into previews. At most one timer is pending, however many rows the pointer crosses. */
export function createHoverTimers(time: Time, targets: HoverTargets) {
  const { getRail, showPreview, clearPreview, isBesidePage, isSuspended, isPageInUse } = targets
  const getPreview = () => getRail().preview
  const restedPreview = createRestedPreview(time, getPreview)
  let pending: { triggerKey: string; kind: 'open' | 'clear'; timer: Timer } | null = null
  /** What opens the rail once the pointer rests. */
  let opening: { triggerKey: string; open: () => void } | null = null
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

  /** On the way to the rail the pointer crosses other rows, and the last one's preview would stay. */
  function restoreChosen() {
    const { anchor, preview } = getRail()
    if (!preview || preview.sticky) return
    const rested = restedPreview.getRested()
    if (rested?.triggerKey === preview.triggerKey) return
    if (rested) showPreview(rested)
    else if (anchor) clearPreview(preview.triggerKey)
  }
  const movesPage = () => !getRail().anchor && isBesidePage()
  function clearLater(owner: string, delayMs: number) {
    start(owner, 'clear', delayMs, () => {
      if (movesPage() && isPageInUse()) clearLater(owner, delayMs)
      else clearPreview(owner)
    })
  }
  const clearDelayMs = () => (movesPage() ? RAIL_CLOSE_DELAY_MS : HOVER_CLEAR_DELAY_MS)

  return {
    cancelScheduledHover,
    scheduleHover(triggerKey: string, callback: () => void, delayMs = HOVER_OPEN_DELAY_MS): void {
      cancelScheduledHover()
      if (isSuspended()) return
      restedPreview.enterTrigger(triggerKey)
      opening = !getPreview() && movesPage() ? { triggerKey, open: callback } : null
      if (delayMs <= 0) callback()
      else start(triggerKey, 'open', opening ? Math.max(delayMs, REST_MS) : delayMs, callback)
    },
    /** The pointer moves on over a trigger. Where the rail would be in its way, that doesn't open. */
    movePointer(triggerKey: string, isInTheWay: boolean): void {
      if (opening?.triggerKey !== triggerKey || getPreview()) return
      cancelScheduledHover(triggerKey)
      if (!isInTheWay) start(triggerKey, 'open', REST_MS, opening.open)
    },
    /** The pointer entered the rail. */
    holdPreview(): void {
      restoreChosen()
      heldKey = getPreview()?.triggerKey ?? null
      if (pending?.kind === 'clear') cancelScheduledHover()
    },
    /** The pointer left a trigger or, without a key, the rail. */
    releasePreview(triggerKey?: string, delayMs = clearDelayMs()): void {
      if (triggerKey !== undefined) restedPreview.leaveTrigger(triggerKey)
      if (triggerKey === opening?.triggerKey) opening = null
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
      if (wasBrushed || (triggerKey ?? owner) === owner) clearLater(owner, delayMs)
    },
    /** The user chose or closed something: a hover that is still pending would cover it, or open the rail again. */
    onNavigate(): void {
      cancelScheduledHover()
      opening = null
      restedPreview.forget()
    },
    onRailChange(): void {
      opening = null
      if (getPreview()?.triggerKey !== heldKey) heldKey = null
    },
  }
}
