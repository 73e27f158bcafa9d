import { useEffect, useMemo } from 'react'
import { type ContextPanelDispatch, useContextPanelDispatch } from './context-panel.tsx'
import { HOVER_OPEN_DELAY_MS } from './state/hover-timers.ts'
import type { ContextPanelView, KnownHeader, KnownTask, ResultsListItem } from './views.ts'

export interface HoverOptions {
  /** In milliseconds. Default: 50. */
  delay?: number | undefined
}

let instances = 0

/** Handlers that preview a view in the rail once the pointer has rested; `cancelHover` is for when it leaves. */
export function useDebouncedHoverPanel({ delay = HOVER_OPEN_DELAY_MS }: HoverOptions = {}) {
  const panel = useContextPanelDispatch()
  const { handlers, dispose } = useMemo(() => createHoverHandlers(panel, delay), [panel, delay])
  useEffect(() => dispose, [dispose])
  return handlers
}

function createHoverHandlers(panel: ContextPanelDispatch, delayMs: number) {
  const instanceKey = `hover-${++instances}`
  let activeKey: string | null = null

  function schedule(subject: string, showPreview: (triggerKey: string) => void) {
    const triggerKey = `${instanceKey}:${subject}`
    activeKey = triggerKey
    panel.scheduleHover(triggerKey, () => showPreview(triggerKey), delayMs)
  }
  const preview = (subject: string, view: ContextPanelView) => schedule(subject, key => panel.preview(view, key))

  const handlers = {
    handleHover: (email: string, contactId?: string, name?: string, source = 'manual', knownHeader?: KnownHeader) =>
      preview(`profile:${contactId || email || name || 'unknown'}`, {
        type: 'profile',
        email,
        source,
        contactId,
        name,
        knownHeader: knownHeader?.id === contactId ? knownHeader : undefined,
      }),
    /** For a caller that shows its own preview, under the trigger key that it is given. */
    handlePreviewHover: (showPreview: (triggerKey: string) => void) => schedule('custom:preview', showPreview),
    handleCompanyHover: (companyId: string, companyName?: string) =>
      preview(`company:${companyId}`, { type: 'company', companyId, companyName, source: 'feed-event' }),
    handleResultsHover: (heading: string, items: readonly ResultsListItem[], source = 'manual') =>
      preview(`results:${source}:${heading}`, { type: 'results-list', heading, items, source }),
    handleMeetingHover: (eventId: string, source = 'calendar') =>
      preview(`meeting:${eventId}`, { type: 'event-details', eventId, source }),
    handleTaskHover: (taskId: string, source = 'tasks-shell', known?: KnownTask) =>
      preview(`task:${taskId}`, { type: 'task', taskId, source, known }),
    isHovering: () => activeKey !== null,
    handleMove(isInTheWay: boolean) {
      if (activeKey) panel.movePointer(activeKey, isInTheWay)
    },
    cancelHover() {
      if (activeKey) panel.releasePreview(activeKey)
      activeKey = null
    },
  }
  // A trigger that goes from under the pointer gets no leave event, and its preview would stay.
  function dispose() {
    if (activeKey) panel.cancelScheduledHover(activeKey)
    handlers.cancelHover()
  }
  return { handlers, dispose }
}
