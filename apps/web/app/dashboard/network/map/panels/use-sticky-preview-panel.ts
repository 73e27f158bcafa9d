import { useEffect, useMemo, useRef, useState } from 'react'
import { useLatest } from '../../../navigation/use-latest.ts'
import { useContextPanelDispatch, useContextPanelState } from '../../../rail/context-panel.tsx'
import type { ContextPanelView } from '../../../rail/views.ts'

const STICKY_SWITCH_DELAY_MS = 150

/** A preview in the rail that stays when the pointer leaves, follows it to another item after a pause, and can be pinned. */
export function useStickyPreviewPanel({ switchDelay = STICKY_SWITCH_DELAY_MS, scope = 'sticky' } = {}) {
  const panel = useContextPanelDispatch()
  const { state } = useContextPanelState()
  const rail = useLatest(state)
  const [pin, setPin] = useState<{ key: string; view: ContextPanelView } | null>(null)
  // The pin ends when its place is no longer the rail's anchor: the user closed the panel, or chose something else.
  const pinnedKey = pin && isSameItem(state.anchor?.view, pin.view) ? pin.key : null
  const pinned = useLatest(pinnedKey)

  const actions = useMemo(() => {
    const triggerOf = (key: string) => `${scope}:${key}`
    const ownPreview = () => (rail.current.preview?.triggerKey.startsWith(triggerOf('')) ? rail.current.preview : null)
    const isShowing = () => pinned.current !== null || ownPreview() !== null
    return {
      isShowing,
      /** `view` is built only if it comes to be shown. */
      show(key: string, view: () => ContextPanelView) {
        if (pinned.current !== null) return
        if (ownPreview()?.triggerKey === triggerOf(key)) return panel.cancelScheduledHover()
        const preview = () => pinned.current === null && panel.preview(view(), triggerOf(key), { sticky: true })
        panel.scheduleHover(triggerOf(key), preview, isShowing() ? switchDelay : 0)
      },
      leave: (key: string) => panel.cancelScheduledHover(triggerOf(key)),
      pin(key: string, view: ContextPanelView) {
        setPin({ key, view })
        panel.select(view)
      },
      close() {
        panel.cancelScheduledHover()
        const preview = ownPreview()
        if (preview) panel.clearPreview(preview.triggerKey)
        if (rail.current.anchor) panel.resetSection()
        setPin(null)
      },
    }
  }, [panel, rail, pinned, scope, switchDelay])

  // The clean-up empties the rail only if it still shows what this page last saw: the next page may have filled it.
  const lastSeen = useRef(state.view)
  useEffect(() => {
    lastSeen.current = state.view
  }, [state.view])
  useEffect(
    () => () => {
      if (lastSeen.current && panel.getVisibleView() === lastSeen.current) panel.resetSection()
    },
    [panel],
  )

  return { ...actions, pinnedKey }
}

/** A place that was selected again with newer rows is still the same place. */
const isSameItem = (a: ContextPanelView | undefined, b: ContextPanelView) =>
  a === b || (a?.type === 'place' && b.type === 'place' && a.placeKey === b.placeKey)
