import { useEffect, useEffectEvent } from 'react'
import { keepWhileLoading } from '../../compose/type-ahead.ts'
import {
  FEED_HREF,
  HOME_HREF,
  NETWORK_HREF,
  REMINDERS_HREF,
  SETTINGS_HREF,
  withQuery,
} from '../../navigation/addresses.ts'
import { INBOX_HREF } from '../../navigation/mail-address.ts'
import { isQiroSurfacePath } from '../../navigation/conversation-address.ts'
import { useLocalRouter, useSearchParams } from '../../navigation/router.ts'
import { useSettingsShortcut } from '../../navigation/use-settings-shortcut.ts'
import {
  dispatchOpenAgentPanel,
  OPEN_AGENT_PANEL_EVENT,
  type OpenAgentPanelRequest,
} from '../../shell-signals/agent-panel.ts'
import { ChordIndicator } from '../keys/chord-indicator.tsx'
import { useChord } from '../keys/use-chord.ts'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import { isTypingTarget } from '../../shell-signals/typing-target.ts'

const LEADER = 'n'

/** Leads from keys, from the address and from window events to a page, or to something in the rail. */
export function AgentPanelBridge() {
  const { push, replace, path } = useLocalRouter()
  const panel = useContextPanelDispatch()

  const isLeading = useChord({
    leader: LEADER,
    entries: {
      q() {
        if (!isQiroSurfacePath(path)) dispatchOpenAgentPanel({ source: 'chord' })
      },
      h: () => push(HOME_HREF),
      i: () => push(INBOX_HREF),
      f: () => push(FEED_HREF),
      n: () => push(NETWORK_HREF),
      t: () => push(REMINDERS_HREF),
      s: () => push(SETTINGS_HREF),
    },
  })
  useSettingsShortcut(target => !isTypingTarget(target))

  const handleRequest = useEffectEvent(({ detail }: CustomEvent<OpenAgentPanelRequest>) => {
    // The assistant's own pages take the request themselves.
    if (isQiroSurfacePath(path)) return
    keepWhileLoading('[data-conversation]')
    panel.showAgent(detail.source ?? 'cmd-k', detail.pendingAction ?? detail.pendingPrompt)
  })
  useEffect(() => {
    const controller = new AbortController()
    const { signal } = controller
    window.addEventListener(OPEN_AGENT_PANEL_EVENT, event => handleRequest(event as CustomEvent), { signal })
    return () => controller.abort()
  }, [])

  // In the feed, the address names an entry of the feed.
  const search = useSearchParams()
  const meetingId = path === FEED_HREF ? null : search.get('event')
  const showMeeting = useEffectEvent((id: string) => {
    panel.showEventDetails(id)
    // Otherwise the same link would do nothing the next time, and a closed meeting would come back with the inbox.
    if (path === INBOX_HREF) replace(withQuery(path, { ...Object.fromEntries(search), event: null }), { scroll: false })
  })
  useEffect(() => {
    if (meetingId) showMeeting(meetingId)
  }, [meetingId])

  return isLeading && <ChordIndicator leader={LEADER} />
}
