import { lazy, Suspense, useEffect } from 'react'
import { useContextPanelDispatch, useContextPanelState } from '../rail/context-panel.tsx'
import { type ComposeRequest, openCompose, useComposeSessions } from './compose-sessions.ts'
import { isComposeShortcut } from './keys/compose-shortcut.ts'
import { ComposeToasts } from './notices/compose-toast-strip.tsx'
import { loadComposeWindows } from './load-windows.ts'
import { useUnsavedDrafts } from './core/use-unsaved-drafts.ts'
import { useUnsentMails } from './notices/use-unsent-mails.ts'
import { useComposeLayout } from './window/layout.ts'

const ComposeWindows = lazy(loadComposeWindows)

function openOnShortcut(event: KeyboardEvent) {
  // The inbox handles the shortcut itself, to write from the account that it shows.
  if (event.defaultPrevented || !isComposeShortcut(event)) return
  event.preventDefault()
  if (event.repeat) return
  openCompose()
}

/** Screens below this folder can't open a composer themselves, and ask through the rail. */
function RailRequests() {
  const { compose } = useContextPanelState().state
  const { hideCompose } = useContextPanelDispatch()
  useEffect(() => {
    if (!compose) return
    const { contactId, channel, seed } = compose
    const request: ComposeRequest = {}
    if (contactId) request.contactId = contactId
    if (channel === 'email' || channel === 'linkedin') request.channel = channel
    if (seed) request.seed = { subject: '', body: '', ...seed }
    openCompose(request)
    hideCompose()
  }, [compose, hideCompose])
  return null
}

/** What floats over every screen while mail is written. */
export function ComposeWindowHost() {
  const sessions = useComposeSessions()
  const open = sessions.find(({ phase }) => phase === 'open')
  const layout = useComposeLayout(open?.maximized ?? false)
  useUnsavedDrafts()
  useUnsentMails()
  const besideWindow = open !== undefined && layout === 'docked'
  useEffect(() => {
    window.addEventListener('keydown', openOnShortcut)
    return () => window.removeEventListener('keydown', openOnShortcut)
  }, [])
  return (
    <>
      <RailRequests />
      <ComposeToasts besideWindow={besideWindow} />
      <Suspense>{sessions.length > 0 && <ComposeWindows sessions={sessions} besideWindow={besideWindow} />}</Suspense>
    </>
  )
}
