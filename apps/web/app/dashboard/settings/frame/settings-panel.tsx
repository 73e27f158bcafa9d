import { createContext, use, useEffect, useEffectEvent, type ReactNode } from 'react'
import { usePrimaryViewReady, type ReadyOutcome } from '../../navigation/primary-view.tsx'

const PanelActiveContext = createContext(true)

/** Whether the surrounding section is the visible one. A subpage outside a panel always is. */
export const useSettingsPanelActive = () => use(PanelActiveContext)

/** Hides a section without `Activity`, so that its effects and its running work go on. */
export const SettingsPanel = ({ active, children }: { active: boolean; children: ReactNode }) => (
  <div hidden={!active} data-active-panel={active || undefined}>
    <PanelActiveContext value={active}>{children}</PanelActiveContext>
  </div>
)

export function useSettingsViewReady(ready: boolean, outcome: ReadyOutcome = 'content'): void {
  usePrimaryViewReady(useSettingsPanelActive() && ready, outcome)
}

/** Ready once there is content or an error. Content wins. */
export function useSettingsViewLoaded(content: unknown, error: unknown): void {
  useSettingsViewReady(Boolean(content || error), content ? 'content' : 'error')
}

/** Runs each time the view comes on screen: at first, after another section or a subpage, and after another page. */
export function useWhenShown(onShown: () => unknown): void {
  const active = useSettingsPanelActive()
  const notify = useEffectEvent(onShown)
  useEffect(() => {
    if (active) notify()
  }, [active])
}

/** Runs each time the view comes on screen, and when the user returns to the window while it is. */
export function useWhenSeen(onSeen: () => unknown): void {
  const active = useSettingsPanelActive()
  const notify = useEffectEvent(onSeen)
  useWhenShown(onSeen)
  useEffect(() => {
    if (!active) return
    const handleFocus = () => void notify()
    window.addEventListener('focus', handleFocus)
    return () => window.removeEventListener('focus', handleFocus)
  }, [active])
}
