import type { Time } from '@zenqo/contracts/time.ts'
import { REST_MS } from '../rest-time.ts'
import type { RailState } from './rail-state.ts'

export type Preview = NonNullable<RailState['preview']>

/** Remembers which preview the pointer last rested on, while the rows on its way to the rail preview others. */
export function createRestedPreview(time: Time, getPreview: () => RailState['preview']) {
  let hovered: { triggerKey: string; sinceMs: number } | null = null
  let leftAtMs = 0
  let rested: Preview | null = null

  function note() {
    const preview = getPreview()
    if (!preview || preview.triggerKey !== hovered?.triggerKey) return
    if (time.monotonic() - hovered.sinceMs >= REST_MS) rested = preview
  }

  return {
    enterTrigger(triggerKey: string): void {
      if (hovered?.triggerKey === triggerKey) return
      note()
      // The user has seen the selection again in the meantime.
      if (!getPreview() && time.monotonic() - leftAtMs >= REST_MS) rested = null
      hovered = { triggerKey, sinceMs: time.monotonic() }
    },
    leaveTrigger(triggerKey: string): void {
      if (hovered?.triggerKey !== triggerKey) return
      note()
      hovered = null
      leftAtMs = time.monotonic()
    },
    getRested(): Preview | null {
      note()
      return rested
    },
    forget(): void {
      rested = null
    },
  }
}
