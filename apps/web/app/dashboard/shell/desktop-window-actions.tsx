import { useEffect, useEffectEvent } from 'react'
import { keptRouteHref } from '../navigation/kept-route.ts'
import { useLocalRouter } from '../navigation/router.ts'
import { dispatchOpenAgentPanel } from '../shell-signals/agent-panel.ts'
import { requestFeedback } from '../shell-signals/signals.ts'

/** Does what the host has brought the window forward for: from a link, or from the menu bar. */
export function DesktopWindowActions() {
  const { push } = useLocalRouter()
  const act = useEffectEvent(async () => {
    // One that fails is lost; the host signals the next.
    const action = await globalThis.zenqoDesktop?.takeWindowAction().catch(() => null)
    if (action?.kind === 'route') push(keptRouteHref(action.route))
    else if (action?.kind === 'ask-qiro') dispatchOpenAgentPanel({ source: 'cmd-k' })
    else if (action?.kind === 'feedback') requestFeedback()
  })
  useEffect(() => {
    void act()
    return globalThis.zenqoDesktop?.onWindowAction(() => void act())
  }, [])
  return null
}
