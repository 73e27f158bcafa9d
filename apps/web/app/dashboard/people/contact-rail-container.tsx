import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { lazy, Suspense, useState } from 'react'
import { track } from '../../telemetry/track.ts'
import { useContextPanelDispatch } from '../rail/context-panel.tsx'
import { ContextPanelUnavailable } from '../rail/panel-states.tsx'
import type { PanelProps, ProfileView } from '../rail/views.ts'
import { ContactRail } from './contact-rail/contact-rail.tsx'
import { useContactRailData } from './contact-rail/use-contact-rail-data.ts'
import { OpeningHeader } from './rail-pieces/opening-header.tsx'
import { EmailRail } from './sender-rail/email-rail.tsx'
import { senderDisplayName } from './sender-rail/sender-name.ts'
import { type HandleIdentity, useHandleIdentity } from './use-handle-identity.ts'

const AddSenderToContacts = lazy(async () => ({
  default: (await import('./add-contact-dialog.tsx')).AddSenderToContacts,
}))

/** These surfaces tie an address to a contact by a guess that may be stale, so the server has the last word. */
const APPEARANCE_SOURCES = ['inbox-row', 'event-details-attendee']

/** Shows the person rail of a saved contact, or the sender rail of an address that belongs to none. */
export function ContactRailContainer({ view }: PanelProps<ProfileView>) {
  const { drillDown, pinPreview } = useContextPanelDispatch()
  useLifetimeEffect(() => track('app:screen_view', { screen: 'profile' }), [view.contactId ?? view.email])
  const email = view.email.trim().toLowerCase()
  const asksServer = email.includes('@') && (!view.contactId || APPEARANCE_SOURCES.includes(view.source))
  const identity = useHandleIdentity('email', asksServer ? email : null, view.contactId)
  const [isAdding, setAdding] = useState(false)
  // The server knows a new contact only once the outbox has sent it. Until then the rail must not offer to add it again.
  const [addedId, setAddedId] = useState<string | null>(null)
  const contactId = resolvedContactId(view, identity) ?? addedId
  const data = useContactRailData(contactId, view.knownHeader)
  const isMissing = !data.contact && !data.contactLoading && !data.contactError
  if (addedId !== null && contactId === addedId && isMissing) setAddedId(null)

  const onShowCompany = (companyId: string, companyName: string) =>
    drillDown({ type: 'company', companyId, companyName, source: 'contact-company' })
  const nameOnly =
    contactId && data.contactLoading && view.name ? { id: contactId, fullName: view.name, photoUrl: null } : null
  const contact = data.contact ?? data.knownHeader ?? nameOnly
  if (contact) return <ContactRail key={contact.id} contact={contact} data={data} onShowCompany={onShowCompany} />
  if (contactId && !data.contactLoading) {
    if (!data.contactError) return <ContextPanelUnavailable title="Contact not found" />
    return <ContextPanelUnavailable title="Contact could not load." onRetry={data.retryContact} />
  }
  if (contactId && !email) return <OpeningHeader name={view.name || 'Contact'} status="Loading contact details…" />

  const name = senderDisplayName(view.name, email)
  function startAdding() {
    pinPreview()
    setAdding(true)
  }
  return (
    <>
      <EmailRail
        name={name}
        email={email}
        identity={contactId ? null : identity}
        onShowCompany={onShowCompany}
        onAdd={startAdding}
      />
      {isAdding && (
        <Suspense>
          <AddSenderToContacts
            name={name}
            email={email}
            onOpenChange={setAdding}
            onAdded={created => {
              setAdding(false)
              if (created.primaryEmail === email) setAddedId(created.id)
              identity.retry()
            }}
          />
        </Suspense>
      )}
    </>
  )
}

function resolvedContactId(view: ProfileView, { view: handle }: HandleIdentity): string | null {
  if (!handle) return view.contactId ?? null
  return handle.outcome === 'contact' ? handle.contactId : null
}
