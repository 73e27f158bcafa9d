import { useState } from 'react'
import type { ComposeMenu } from '../../compose/compose-footer.tsx'
import { isWritingElsewhere } from '../../compose/type-ahead.ts'

export type DockLayout = ReturnType<typeof useDockLayout>
export type DockShape = 'bar' | 'dock' | 'sheet'
/** "start" is the To field while that is empty, otherwise the end of the text. */
export type FocusTarget = 'start' | 'to' | 'cc' | 'text' | 'bar'

/** Shared by all docks, for as long as the page lives. */
const minimizedByThread = new Map<string, boolean>()

function firstShape(thread: string, takesFocus: boolean, hasDraft: boolean): DockShape {
  if (takesFocus) minimizedByThread.set(thread, false)
  return (minimizedByThread.get(thread) ?? !hasDraft) ? 'bar' : 'dock'
}

/** The dock's shape, its open menu, and where the focus is to go once the next shape is rendered. */
export function useDockLayout(thread: string, takesFocus: boolean, hasDraft: boolean) {
  const [shape, setShape] = useState(() => firstShape(thread, takesFocus, hasDraft))
  const [menu, setMenu] = useState<ComposeMenu | 'mode' | null>(null)
  const [focusRequest, setFocusRequest] = useState<{ target: FocusTarget } | null>(
    takesFocus && !isWritingElsewhere() ? { target: 'start' } : null,
  )
  const focus = (target: FocusTarget) => setFocusRequest({ target })

  function changeShape(next: DockShape) {
    minimizedByThread.set(thread, next === 'bar')
    setShape(next)
    setMenu(null)
  }
  return {
    shape,
    menu,
    setMenu,
    focusRequest,
    focus,
    minimize() {
      changeShape('bar')
      focus('bar')
    },
    expand(withFocus: boolean) {
      if (shape !== 'bar') return
      changeShape('dock')
      if (withFocus) focus('start')
    },
    toggleSheet() {
      changeShape(shape === 'sheet' ? 'dock' : 'sheet')
      focus('text')
    },
  }
}
