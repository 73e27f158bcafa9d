import type { ComposeInitial } from '../core/compose-initial.ts'
import type { ComposeSession } from '../compose-sessions.ts'
import { InviteComposeWindow } from '../invite/invite-window.tsx'
import { AskComposeWindow } from './ask-window.tsx'
import { ComposeWindowView } from './compose-window-view.tsx'
import { ContactSession } from './contact-session.tsx'
import { ComposeDraftPills } from './draft-pills.tsx'
import { personOf } from './person.ts'
import { isSavedDraft, SavedDraftSession } from './saved-draft-session.tsx'

const NEW_MESSAGE: ComposeInitial = { mode: 'new' }

function ComposeWindow({ session }: { session: ComposeSession }) {
  const { invite, ask, contactId, seed, initial = NEW_MESSAGE } = session.request
  if (invite) return <InviteComposeWindow session={session} invite={invite} />
  if (contactId || seed) return <ContactSession session={session} />
  if (isSavedDraft(initial)) return <SavedDraftSession session={session} initial={initial} />
  if (ask) return <AskComposeWindow session={session} initial={initial} ask={ask} />
  return <ComposeWindowView session={session} initial={initial} person={personOf(initial)} />
}

export const ComposeWindows = ({
  sessions,
  besideWindow,
}: {
  sessions: readonly ComposeSession[]
  besideWindow: boolean
}) => (
  <>
    <ComposeDraftPills sessions={sessions} besideWindow={besideWindow} />
    {sessions.map(session => (
      <ComposeWindow key={session.id} session={session} />
    ))}
  </>
)
