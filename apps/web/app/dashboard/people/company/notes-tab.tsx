/*
 * Shows a composer for new company notes above a single timeline. Two separate reads feed that
 * timeline, one for the company's own notes and one for notes that tag it.
 */
import { SignalTimeline } from '../../feed/signal-timeline.tsx'
import { ProfileSection, StatusLine } from '../entity/entity-pieces.tsx'
import { NoteComposer } from '../note-composer.tsx'
import { noteSignalItem } from '../notes/note-timeline-item.tsx'
import { useLostNotes } from '../notes/use-note-rescue.ts'
import { useCompanyNotes, useTaggedNotes } from '../use-subject-rows.ts'

/**
 * Applies to each read by itself, so the merged list can hold up to 400 notes.
 */
const NOTE_LIMIT = 200

export interface CompanyNotesProps {
  companyId: string
  name: string
}

/** The company's own notes and those that mention it: pinned first, then newest first. */
export function CompanyNotes({ companyId, name }: CompanyNotesProps) {
  useLostNotes()
  const own = useCompanyNotes(companyId, NOTE_LIMIT)
  const tagging = useTaggedNotes(companyId, NOTE_LIMIT)
  // The spread makes a new array, so sorting doesn't touch the rows of either read. The empty
  // message below needs both reads complete, since one may be empty while the other still has
  // notes to deliver.
  const notes = [...own.data, ...tagging.data].sort(
    (a, b) => Number(b.pinned) - Number(a.pinned) || b.createdAt.localeCompare(a.createdAt),
  )
  return (
    <ProfileSection title={`Notes on ${name}`}>
      <NoteComposer
        subject={{ kind: 'company', id: companyId }}
        placeholder="Add something worth keeping"
        autoFocus={false}
      />
      {notes.length > 0 && <SignalTimeline items={notes.map(note => noteSignalItem(note, 'companyNote'))} />}
      {notes.length === 0 && own.complete && tagging.complete && <StatusLine>Nothing saved here yet.</StatusLine>}
    </ProfileSection>
  )
}
