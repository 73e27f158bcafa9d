/*
 * Listens for the key on the window while the calling component is mounted, and navigates within
 * the dashboard. Control works as well as Command.
 */
import { useEffect, useEffectEvent } from 'react'
import { SETTINGS_HREF } from './addresses.ts'
import { useLocalRouter } from './router.ts'

/** Opens Settings on Command+comma, when the key is pressed at a target that `accepts` allows. */
export function useSettingsShortcut(accepts: (target: EventTarget | null) => boolean): void {
  const { push } = useLocalRouter()
  // An effect event sees the latest accepts and push, so the listener needn't be replaced when
  // they change.
  const handleKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const isShortcut = event.key === ',' && (event.metaKey || event.ctrlKey) && !event.altKey && !event.shiftKey
    if (!isShortcut || event.defaultPrevented || !accepts(event.target)) return
    event.preventDefault()
    push(SETTINGS_HREF)
  })
  useEffect(() => {
    window.addEventListener('keydown', handleKeyDown)
    return () => window.removeEventListener('keydown', handleKeyDown)
  }, [])
}
