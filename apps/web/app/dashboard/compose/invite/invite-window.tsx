/*
 * Shows the calendar event of an ask as an editable compose window, on top of an editor store that
 * is made once when the window mounts. Edits go to the store, and its state flows back through
 * `useSyncExternalStore` into the fields, the window's title, the send button and the alert in the
 * footer. The session's `phase` comes from outside: it decides when the keys act, when the cursor
 * returns and when the editor has to give way. A page that is being hidden and a departing session
 * are passed on to the editor as well.
 */
import { systemTime } from '@zenqo/contracts/time.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { registerSessionDeparture } from '@zenqo/local-db/window/departure/session-departure.ts'
import { Checkbox } from '@zenqo/ui/forms/checkbox.tsx'
import { PlainTextarea } from '@zenqo/ui/forms/plain-textarea.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import { focusAgain } from '@zenqo/ui/layers/return-focus.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { detectBrowserTimezone } from '@zenqo/ui/time/zones.ts'
import { useEffect, useId, useRef, useState, useSyncExternalStore } from 'react'
import {
  type AskInvite,
  type ComposeSession,
  endCompose,
  minimizeCompose,
  NEW_MESSAGE_META,
  restoreCompose,
  setComposeMeta,
  setComposePhase,
} from '../compose-sessions.ts'
import { RecipientMultiSelect } from '../recipients/recipient-multi-select.tsx'
import { SendButton } from '../send-button.tsx'
import { TimeField } from '../times/time-field.tsx'
import { isWritingElsewhere } from '../type-ahead.ts'
import { useWindowKeys } from '../window/use-window-keys.ts'
import {
  FIELD_INPUT,
  FIELD_LABEL,
  FIELD_ROW,
  MaximizeControl,
  WindowControl,
  WindowFrame,
  WindowHeader,
} from '../window/window-frame.tsx'
import { createInviteEditor, inviteObstacle } from './invite-editor.ts'

/**
 * Handed over as a function, so the time is read when the field asks for it, from the same clock
 * as the editor's.
 */
const currentTime = () => new Date(systemTime.now())

interface TimeRowProps {
  label: string
  iso: string
  /**
   * Given for the end row, where it becomes the earliest time of the field.
   */
  startIso?: string
  zone: string
  readOnly: boolean
  /**
   * The end row stores `isRead` as `hasEnd`, next to the date itself.
   */
  onChange: (date: Date, isRead: boolean) => void
  onLeave?: () => void
}

function TimeRow({ label, iso, startIso, zone, readOnly, onChange, onLeave }: TimeRowProps) {
  const id = useId()
  return (
    <div
      className={cn(FIELD_ROW, 'pr-2.5')}
      onBlur={({ currentTarget, relatedTarget }) => {
        // React's blur event bubbles, so it also arrives when focus moves between two elements of
        // the row, which doesn't count as leaving. When nothing else takes focus, `relatedTarget`
        // is null, `contains(null)` is false, and the row counts as left.
        if (!currentTarget.contains(relatedTarget)) onLeave?.()
      }}
    >
      <label htmlFor={id} className={FIELD_LABEL}>
        {label}
      </label>
      <TimeField
        id={id}
        readOnly={readOnly}
        value={new Date(iso)}
        zone={zone}
        now={currentTime}
        earliest={startIso ? new Date(startIso) : undefined}
        onChange={onChange}
        className={FIELD_INPUT}
      />
    </div>
  )
}

/** Edits and answers an ask that holds a calendar event. */
export function InviteComposeWindow({ session, invite }: { session: ComposeSession; invite: AskInvite }) {
  const { id, phase } = session
  const { event } = invite
  // The initializer runs on mount, so the edits survive new renders, and an `invite` that changes
  // later doesn't reach this editor.
  const [editor] = useState(() => createInviteEditor(invite, () => endCompose(id), systemTime))
  // The editor's methods are passed without their object here and below, so they must work without
  // `this`.
  const { fields, busy, isClosed, issue } = useSyncExternalStore(editor.subscribe, editor.getState)
  const frame = useRef<HTMLElement>(null)
  // Like a click on the inactive button, the key reaches `editor.send` even while there is an
  // obstacle. The look of the button alone holds nothing back.
  useWindowKeys(frame, { isOpen: phase === 'open', onSend: () => void editor.send() })
  /** The one last in use. A time field doesn't count: it selects its text, which the next word would replace. */
  const lastTextField = useRef<HTMLElement>(null)
  // Gives a restored window its cursor back, unless the user is writing elsewhere by then. Until a
  // text field has had focus there is nothing to return to, and `autoFocus` on the title covers
  // the start.
  useEffect(() => {
    if (phase === 'open' && lastTextField.current && !isWritingElsewhere()) focusAgain(lastTextField.current)
  }, [phase])
  // The row of the place also holds the checkbox with a label of its own. Labels can't be nested,
  // so this one is tied to its input by id.
  const placeId = useId()
  const { timezone, mode } = useTimezone()
  // The browser's zone counts while no mode is chosen. With a mode, or when the browser's zone
  // can't be detected, the provider's zone is used.
  const zone = (mode === null && detectBrowserTimezone()) || timezone

  const isMove = event.change === 'move'
  const hasGuests = fields.guests.length > 0
  // A move without a verb of its own is called "Move". Otherwise the window is called "Invite",
  // while its button says "Send invite" with guests and "Add" without.
  const name = isMove ? event.verb || 'Move' : 'Invite'
  const inviteVerb = hasGuests ? 'Send invite' : 'Add'
  const verb = isMove ? name : inviteVerb

  // Judged again at each render, with the time of that render. The text becomes the tooltip of the
  // inactive button.
  const obstacle = inviteObstacle(fields, systemTime.now())
  // A title of blanks counts as none: "  " shows as "Invite" for a new event.
  const title = fields.title.trim() || name
  // Only `issue` turns the tone to failed. An obstacle, such as a field still to be filled in,
  // leaves the session a draft.
  useEffect(
    () => setComposeMeta(id, { ...NEW_MESSAGE_META, title, tone: issue ? 'failed' : 'draft' }),
    [id, title, issue],
  )
  useEffect(() => {
    // Adding and removing must get the same function, or the listener would outlive the window. An
    // inline arrow in each call would break that.
    window.addEventListener('pagehide', editor.leave)
    return () => window.removeEventListener('pagehide', editor.leave)
  }, [editor])
  const userId = useDashboardScope()?.userId
  // Without a known user nothing is registered. The function returned at the end is the effect's
  // cleanup, which React runs on unmount and before it registers for another user.
  useEffect(() => {
    if (!userId) return undefined
    async function run() {
      const canLeave = await editor.prepareDeparture()
      // The window says what keeps the user signed in.
      if (!canLeave) restoreCompose(id)
      return canLeave
    }
    return registerSessionDeparture({ userId, phase: 'save', run })
  }, [editor, id, userId])
  useEffect(() => {
    // When the editor can't end, the window comes back minimized instead of staying in the closing
    // phase. When it has ended, nothing is left to do here.
    if (phase !== 'closing') return
    void editor.giveWay().then(hasEnded => {
      if (!hasEnded) setComposePhase(id, 'minimized')
    })
  }, [editor, id, phase])

  return (
    <WindowFrame
      ref={frame}
      session={session}
      aria-label={name}
      aria-busy={busy}
      onFocus={({ target }) => {
        // Text inputs of this window are told apart by having no `type` attribute, which also
        // leaves out a checkbox. Adding `type="text"` to the title would stop the cursor from
        // returning to it.
        if (target.matches('input:not([type], [data-time-field] *), textarea')) lastTextField.current = target
      }}
    >
      <WindowHeader title={name} detail={`From ${event.calendar} · ${event.calendarName}`}>
        <MaximizeControl session={session} />
        <WindowControl label="Minimize" icon="status.indeterminate" onClick={() => minimizeCompose(id)} />
        <DropdownMenu modal={false}>
          <DropdownMenuTrigger asChild disabled={busy}>
            <WindowControl label="Close" icon="action.close" disabled={busy} />
          </DropdownMenuTrigger>
          <DropdownMenuContent aria-label={`Close ${name.toLowerCase()}`} aria-labelledby={undefined} align="end">
            <DropdownMenuItem onSelect={() => void editor.decline()}>Don’t Send</DropdownMenuItem>
            <DropdownMenuItem onSelect={() => void editor.keep()}>Keep for Later</DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      </WindowHeader>
      <label className={FIELD_ROW}>
        <span className={FIELD_LABEL}>Title</span>
        <input
          autoFocus
          value={fields.title}
          readOnly={isClosed}
          onChange={({ target }) => editor.edit({ title: target.value })}
          className={FIELD_INPUT}
        />
      </label>
      <TimeRow
        label="Starts"
        iso={fields.startIso}
        zone={zone}
        readOnly={isClosed}
        onChange={editor.moveStart}
        onLeave={editor.leaveStart}
      />
      <TimeRow
        label="Ends"
        iso={fields.endIso}
        startIso={fields.startIso}
        zone={zone}
        readOnly={isClosed}
        onChange={(end, hasEnd) => editor.edit({ endIso: end.toISOString(), hasEnd })}
      />
      <RecipientMultiSelect
        layout="row"
        label="Guests"
        placeholder="Name or email"
        value={fields.guests}
        onChange={guests => editor.edit({ guests })}
        text={fields.typedGuest}
        onTextChange={typedGuest => editor.edit({ typedGuest })}
      />
      <div className={FIELD_ROW}>
        <label htmlFor={placeId} className={FIELD_LABEL}>
          Where
        </label>
        <input
          id={placeId}
          value={fields.place}
          readOnly={isClosed}
          placeholder={fields.conference ? event.conferenceName : ''}
          onChange={({ target }) => editor.edit({ place: target.value })}
          className={FIELD_INPUT}
        />
        <label className="flex shrink-0 items-center gap-2 text-ink-2">
          <Checkbox
            aria-label="Video call"
            checked={fields.conference}
            onCheckedChange={conference => editor.edit({ conference })}
          />
          <span aria-hidden="true">{event.conferenceName}</span>
        </label>
      </div>
      {hasGuests && !isMove && (
        <PlainTextarea
          aria-label="Message to guests"
          placeholder="Message to guests"
          value={fields.message}
          readOnly={isClosed}
          onChange={({ target }) => editor.edit({ message: target.value })}
          className="type-body min-h-28 flex-auto resize-none bg-transparent px-4 py-3 outline-hidden placeholder:text-ink-4"
        />
      )}
      <footer className="mt-auto flex min-h-13 shrink-0 items-center gap-3 py-2 pr-3 pl-4">
        <p role="alert" className="flex-1 text-xs text-danger">
          {issue}
        </p>
        <SendButton
          on={!obstacle}
          busy={busy}
          label={verb}
          title={obstacle ?? verb}
          onClick={() => void editor.send()}
          onInactiveClick={() => void editor.send()}
        />
      </footer>
    </WindowFrame>
  )
}
