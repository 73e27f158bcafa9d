import { useMediaQuery } from '@zenqo/ui/appearance/use-media-query.ts'
import { useLayoutEffect } from 'react'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import { primaryCorrespondent } from './people-lines.ts'
import type { ShownThread } from './use-shown-thread.ts'

/** In a narrower window the rail would cover the thread. */
export const ROOM_FOR_RAIL = '(min-width: 1024px)'

/** Shows the thread's correspondent in the rail while the reader is on screen beside it. */
export function useCorrespondentRail(isWanted: boolean, { messages, messageId, selfEmails }: ShownThread) {
  const enabled = useMediaQuery(ROOM_FOR_RAIL) && isWanted
  const { select, resetSection } = useContextPanelDispatch()
  const { email, contactId, name } = primaryCorrespondent(messages, messageId, selfEmails) ?? {}
  // Layout effects, so that the reset can't come after what the next screen selects on arrival.
  useLayoutEffect(() => (enabled ? resetSection : undefined), [enabled, resetSection])
  useLayoutEffect(() => {
    if (!enabled) return
    if (email) select({ type: 'profile', email, contactId, name, source: 'inbox-row' })
    else resetSection()
  }, [enabled, email, contactId, name, select, resetSection])
}
