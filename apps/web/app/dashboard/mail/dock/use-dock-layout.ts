import { useState } from 'react'
import type { ComposeMenu } from '../../compose/footer/compose-footer.tsx'
import { isWritingElsewhere } from '../../compose/type-ahead.ts'
import type { LatchedDock } from './handoff-state.ts'

/** Where what is typed for the next dock is to go. */
export const OPEN_DOCK = '[data-thread-reader] [data-composer]'

export type DockLayout = ReturnType<typeof useDockLayout>
export type DockShape = 'bar' | 'dock' | 'sheet'
/** "start" is the To field while that is empty, otherwise the end of the text. */
export type FocusTarget = 'start' | 'to' | 'cc' | 'text' | 'bar'

/** The dock's shape, its open menu, and where the focus is to go once the next shape is rendered. */
export function useDockLayout({ focus: takesFocus, wasOpen }: LatchedDock) {
  const [shape, setShape] = useState<DockShape>(takesFocus || wasOpen ? 'dock' : 'bar')
  const [menu, setMenu] = useState<ComposeMenu | 'mode' | null>(null)
  const [focusRequest, setFocusRequest] = useState<{ target: FocusTarget } | null>(
    takesFocus && !isWritingElsewhere() ? { target: 'start' } : null,
  )
  const focus = (target: FocusTarget) => setFocusRequest({ target })

  function changeShape(next: DockShape) {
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
