import type { Stop } from '@zenqo/contracts/time.ts'
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type Measurement, type Outcome, startPreviewMeasurement } from '../../../telemetry/preview-diagnostics.ts'
import { useRouteStateRegistration } from '../../navigation/route-state.ts'
import { publishSelection } from '../../shell-signals/current-selection.ts'
import type { OpenMessage } from '../list/list-view.ts'
import { findRow, keepPlace, leaveRow, returnToRow } from '../rows/row-focus.ts'
import type { InboxView } from './views.ts'

interface OpenThread {
  messageId: string
  /** The row that gets the focus back. A link has none. */
  rowId?: string
}

/** Keeps one open thread for each view, and tells the palette and the assistant about the one on screen. */
export function useOpenThread(activeView: InboxView) {
  const [threads, setThreads] = useState<Partial<Record<InboxView, OpenThread | null>>>({})
  const setThread = useCallback(
    (view: InboxView, thread: OpenThread | null) => setThreads(last => ({ ...last, [view]: thread })),
    [],
  )
  // Drafts open in a compose window, never in the reader.
  const thread = activeView === 'drafts' ? null : threads[activeView]
  const messageId = thread?.messageId ?? null
  const isTrashed = activeView === 'trash'

  const measurement = useRef<Measurement & { messageId: string }>(null)
  useEffect(() => {
    if (!messageId) return undefined
    publishSelection({ kind: 'thread', id: messageId, meta: { isTrashed } })
    return () => {
      publishSelection(null)
      if (measurement.current?.messageId === messageId) measurement.current.cancel()
    }
  }, [messageId, isTrashed])
  useRouteStateRegistration({ key: 'inbox.selection', capture: () => (messageId ? { messageId } : null), restore() {} })

  const afterClose = useRef<() => void>(null)
  // Before the next key, which is for the list.
  useLayoutEffect(() => {
    if (messageId === null) afterClose.current?.()
    afterClose.current = null
  }, [messageId])

  const open: OpenMessage = useCallback(
    (id, rowId) => {
      measurement.current = { ...startPreviewMeasurement('inbox.body'), messageId: id }
      keepPlace(rowId)
      setThread(activeView, { messageId: id, rowId })
    },
    [activeView, setThread],
  )

  return {
    messageId,
    open,
    openLinked(view: InboxView, id: string, rowId: string) {
      keepPlace(rowId)
      setThread(view, { messageId: id, rowId })
    },
    close() {
      setThread(activeView, null)
      const rowId = thread?.rowId
      if (rowId) afterClose.current = () => returnToRow(rowId)
    },
    /** Closes it as a change begins that takes the mail from its list. Returns what to call when the change has failed. */
    leave() {
      setThread(activeView, null)
      const rowId = thread?.rowId
      let stay: Stop | undefined
      afterClose.current = () => {
        const row = rowId && findRow(rowId)
        if (row) stay = leaveRow(row)
      }
      return () => {
        stay?.()
        setThreads(last => ({ ...last, [activeView]: last[activeView] ?? thread }))
      }
    },
    onBodyReady(outcome: Outcome) {
      if (measurement.current?.messageId === messageId) measurement.current.ready(outcome)
    },
  }
}
