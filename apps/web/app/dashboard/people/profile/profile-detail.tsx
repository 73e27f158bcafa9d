import { useContactRecord } from '@zenqo/hooks/records/use-contact-record.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { useContactGroups } from '../../groups/use-contact-groups.ts'
import { usePrimaryViewReady } from '../../navigation/primary-view.tsx'
import { TaskComposer } from '../../reminders/task-composer.tsx'
import { EditContactPopover } from '../edit-contact-popover.tsx'
import { EntityTabs } from '../entity/entity-pieces.tsx'
import { EntityProfileLayout } from '../entity/entity-profile-layout.tsx'
import { NoteComposer } from '../note-composer.tsx'
import { useProfileTimeline } from '../timeline/use-profile-timeline.ts'
import { ProfileAboutTab } from './about-tab.tsx'
import { ProfileActions } from './profile-actions.tsx'
import { ProfileHeader } from './profile-header.tsx'
import { TimelineTab } from './timeline-tab.tsx'
import { useRefreshProfileAbout } from './use-profile-about.ts'
import { useProfileState } from './use-profile-state.ts'

const { 'action.edit': EditGlyph, 'status.calendar': CalendarGlyph } = SEMANTIC_ICONS
const TABS = [
  { id: 'timeline', label: 'Timeline' },
  { id: 'about', label: 'About' },
] as const

export function ProfileDetail({ contactId }: { contactId: string }) {
  const { data: contact, isLoading, error, refetch } = useContactRecord(contactId)
  const [{ tab, composer, noteFocusRequest, highlight, requestedEventId }, dispatch] = useProfileState(contactId)
  const groups = useContactGroups(contactId)
  const timeline = useProfileTimeline(contactId, contact, requestedEventId)
  const refreshAbout = useRefreshProfileAbout(contactId)
  const outcomeWithoutContact = error ? 'error' : 'empty'
  usePrimaryViewReady(contact !== null || !isLoading || error !== null, contact ? 'content' : outcomeWithoutContact)

  if (!contact) {
    return (
      <EntityProfileLayout name="" imageSrc={null} loading={isLoading}>
        <MissingContact isLoading={isLoading} onRetry={error && refetch} />
      </EntityProfileLayout>
    )
  }
  const closeComposer = () => dispatch({ type: 'compose', composer: null })
  const editButton = (
    <IconButton aria-label="Edit contact">
      <EditGlyph />
    </IconButton>
  )
  return (
    <EntityProfileLayout
      name={contact.fullName}
      imageSrc={contact.photoUrl}
      seed={contact.primaryEmail ?? contactId}
      headerActions={<EditContactPopover contactId={contactId} trigger={editButton} onSaved={refreshAbout} />}
      recordHeader={
        <ProfileHeader contact={contact} groups={groups}>
          <ProfileActions
            contactId={contactId}
            onCompose={kind => dispatch({ type: 'compose', composer: kind })}
            onSaved={refreshAbout}
          />
        </ProfileHeader>
      }
    >
      {composer === 'note' && (
        <NoteComposer
          subject={{ kind: 'contact', id: contactId }}
          focusRequest={noteFocusRequest}
          onFinished={closeComposer}
        />
      )}
      {composer === 'reminder' && <TaskComposer contact={contact} onFinished={closeComposer} />}
      <EntityTabs
        label="Profile views"
        tabs={TABS}
        activeId={tab}
        onChange={id => dispatch({ type: 'show-tab', tab: id })}
      >
        {tab === 'timeline' ? (
          <TimelineTab timeline={timeline} highlight={highlight} dispatch={dispatch} />
        ) : (
          <ProfileAboutTab contact={contact} groups={groups.data} />
        )}
      </EntityTabs>
    </EntityProfileLayout>
  )
}

function MissingContact({ isLoading, onRetry }: { isLoading: boolean; onRetry: (() => unknown) | null }) {
  const region = { scope: 'region', className: 'h-80' } as const
  if (onRetry) {
    const action = (
      <Button variant="secondary" onClick={() => onRetry()}>
        Try again
      </Button>
    )
    return (
      <EmptyState {...region} variant="action" icon={CalendarGlyph} title="Contact could not load" action={action} />
    )
  }
  if (isLoading)
    return (
      <EmptyState
        {...region}
        variant="pending"
        status="Loading contact"
        className={`${region.className} animate-late`}
      />
    )
  return <EmptyState {...region} variant="idle" icon={CalendarGlyph} title="Contact not found" />
}
