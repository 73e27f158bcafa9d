import { useLayoutEffect } from 'react'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import { primaryCorrespondent } from './people-lines.ts'
import type { ShownThread } from './use-shown-thread.ts'

/** Shows the thread's correspondent in the rail while the reader is on screen. */
export function useCorrespondentRail(enabled: boolean, { messages, messageId, selfEmails }: ShownThread) {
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
