/*
 * Shows a note in a timeline and lets the user edit, pin or delete it in place. The draft is an
 * unsaved input named after the note, and whether it exists decides between editor and plain
 * display. Edit, pin and delete share one busy flag and one way of reporting failure. A successful
 * save or deletion clears the draft, while a failure leaves it as it was.
 */
import { useDispatchNoteActions } from '@zenqo/hooks/local-actions/people.ts'
import { useUnsavedInput } from '@zenqo/hooks/unsaved-input.ts'
import type { Note } from '@zenqo/local-db/display/note.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { ConfirmDialog } from '@zenqo/ui/layers/confirm-dialog.tsx'
import { MentionRender } from '@zenqo/ui/mentions/mention-render.tsx'
import type { MentionValue } from '@zenqo/ui/mentions/mention-value.ts'
import { HoverActionButton } from '@zenqo/ui/rows/hover-action-button.tsx'
import { useState } from 'react'
import { toast } from 'sonner'
import type { SignalTimelineItem } from '../../feed/signal-timeline.tsx'
import { companyHref, profileHref } from '../../navigation/addresses.ts'
import { Link } from '../../navigation/link.tsx'
import { useMentionAvatars } from '../../reminders/use-mention-avatars.ts'
import { type NoteDraft, NoteEditor } from './note-editor.tsx'
import { editableNote, noteFields } from './note-text.ts'
import { noteField, useNoteRescue } from './use-note-rescue.ts'

const { 'action.edit': EditGlyph, 'action.pin': PinGlyph, 'action.delete': DeleteGlyph } = SEMANTIC_ICONS

type NoteFamily = 'note' | 'companyNote'

/**
 * The time is that of creation, so editing or pinning a note doesn't change its timestamp in the
 * timeline.
 */
export const noteSignalItem = (note: Note, family: NoteFamily = 'note'): SignalTimelineItem => ({
  id: `note-${note.id}`,
  kind: 'note',
  timestamp: note.createdAt,
  content: <NoteTimelineItem note={note} family={family} />,
})

/** A note that only mentions the page's subject is read-only here, and links to where it was written. */
function NoteTimelineItem({ note, family }: { note: Note; family: NoteFamily }) {
  const actions = useDispatchNoteActions(family)
  // Avatars are resolved for people only; company mentions arrive in the same list and are left
  // out.
  const resolveAvatar = useMentionAvatars(note.mentions.filter(({ kind }) => kind !== 'company'))
  // A note with `from` belongs to another subject's page. Without a field it gets no draft of its
  // own here, and the rescue hook does nothing for it.
  const field = note.from ? null : noteField(note.id)
  const [draft, setDraft] = useUnsavedInput<NoteDraft>(field)
  useNoteRescue(field, 'note.update', note.id)
  // Derived anew on each render, so an open editor sees a text that arrives from elsewhere and can
  // compare it with the draft's `baseText`.
  const stored = editableNote(note)
  const [isAsking, setAsking] = useState(false)
  const [busy, setBusy] = useState(false)

  // Operations report refusal by resolving with `ok: false`. An empty message counts as none and
  // gives way to `fallback`. The returned flag lets callers clear the draft only after success.
  async function run(operation: Promise<{ ok: true } | { ok: false; message: string }>, fallback: string) {
    setBusy(true)
    const result = await operation
    setBusy(false)
    if (!result.ok) toast.error(result.message || fallback)
    return result.ok
  }
  async function save(value: MentionValue) {
    const isSaved = await run(actions.update({ id: note.id, ...noteFields(value) }), 'Could not save this note.')
    // After a failure the draft stays, which keeps the editor open with the typed text.
    if (isSaved) setDraft(null)
  }
  const togglePin = () =>
    run(note.pinned ? actions.unpin(note.id) : actions.pin(note.id), 'Could not update this note.')
  async function remove() {
    setAsking(false)
    const isRemoved = await run(actions.remove(note.id), 'Could not delete this note.')
    // Clears an open edit along with its note. Left in place, its changed text would find no
    // record, and the rescue would report it as deleted elsewhere.
    if (isRemoved) setDraft(null)
  }

  return (
    <div data-cmd-note-id={note.id} className="group/row rounded-xs">
      <div className="flex min-h-5 items-center gap-2">
        <NoteTitle note={note} />
        {note.pinned && (
          <span className="type-caption flex items-center gap-1 text-ink-3">
            <PinGlyph aria-hidden="true" size={12} />
            Pinned
          </span>
        )}
        {!note.from && (
          <div className="-mb-2 ml-auto flex">
            <HoverActionButton
              aria-label="Edit note"
              tooltip="Edit"
              disabled={busy || draft !== null}
              onClick={() => setDraft({ ...stored, baseText: stored.plainText })}
            >
              <EditGlyph />
            </HoverActionButton>
            <HoverActionButton
              aria-label={note.pinned ? 'Unpin note' : 'Pin note'}
              tooltip={note.pinned ? 'Unpin' : 'Pin'}
              disabled={busy}
              onClick={() => void togglePin()}
            >
              <PinGlyph />
            </HoverActionButton>
            <HoverActionButton
              aria-label="Delete note"
              tooltip="Delete"
              intent="danger"
              disabled={busy}
              onClick={() => setAsking(true)}
            >
              <DeleteGlyph />
            </HoverActionButton>
          </div>
        )}
      </div>
      {draft ? (
        <NoteEditor
          stored={stored}
          draft={draft}
          onChange={setDraft}
          busy={busy}
          onSave={save}
          onClose={() => setDraft(null)}
        />
      ) : (
        <MentionRender
          as="p"
          className="type-secondary text-ink-2 select-text"
          value={{ plainText: note.contentPlain ?? note.content, mentions: note.mentions }}
          resolveAvatar={resolveAvatar}
        />
      )}
      <ConfirmDialog
        open={isAsking}
        danger
        title="Delete this note?"
        confirmLabel="Delete"
        onCancel={() => setAsking(false)}
        onConfirm={() => void remove()}
      />
    </div>
  )
}

/**
 * Without `from`, the note was written on this page and gets a plain title. Otherwise the title
 * links to its origin: the notes tab for a company, the profile for a person.
 */
function NoteTitle({ note: { from, isAiGenerated } }: { note: Note }) {
  if (!from) return <p className="type-row-dense text-ink-1">{isAiGenerated ? "Qiro's note" : 'Note'}</p>
  return (
    <Link href={originHref(from)} className="type-row-dense truncate text-ink-1 underline-offset-4 hover:underline">
      From your note on {from.name}
    </Link>
  )
}

const originHref = ({ kind, id }: NonNullable<Note['from']>) =>
  kind === 'company' ? companyHref(id, { tab: 'notes' }) : profileHref(id)
