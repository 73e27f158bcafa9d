import { MAX_MESSAGE_LENGTH } from '@zenqo/local-db/outbox/feedback/feedback-request.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SegmentedControl } from '@zenqo/ui/forms/segmented-control.tsx'
import { Switch } from '@zenqo/ui/forms/switch.tsx'
import { Textarea } from '@zenqo/ui/forms/textarea.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { DialogDescription, DialogFooter, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { useEffect, useRef } from 'react'
import type { FeedbackForm } from './feedback-form.ts'
import type { FeedbackView } from './feedback-view.ts'
import { describeKind, FEEDBACK_KINDS } from './kinds.ts'
import { ScreenshotZone } from './screenshot-zone.tsx'

const CloseGlyph = SEMANTIC_ICONS['action.close']
const SentGlyph = SEMANTIC_ICONS['status.selection']
const DIAGNOSTICS_ID = 'feedback-diagnostics'
const COPY = {
  kind: 'Feedback kind',
  message: 'Feedback message',
  diagnostics: 'Include diagnostic logs',
  diagnosticsCaption: 'Helps us investigate what went wrong. Doesn’t include your messages or sign-in details.',
  close: 'Close',
  cancel: 'Cancel',
  discard: 'Discard',
  done: 'Done',
}
const KIND_OPTIONS = FEEDBACK_KINDS.map(({ id, label, short }) => ({
  id,
  label: (
    <>
      <span aria-hidden>{short}</span>
      <span className="sr-only">{label}</span>
    </>
  ),
}))

function sendLabel({ phase, error }: FeedbackView) {
  if (phase === 'queueing') return 'Saving…'
  if (phase === 'queued') return 'Queued'
  return error ? 'Try again' : 'Send'
}

interface FeedbackSheetProps {
  form: FeedbackForm
  view: FeedbackView
  isDragging: boolean
  onClose: () => void
}

export function FeedbackSheet({ form, view, isDragging, onClose }: FeedbackSheetProps) {
  const { phase, draft } = view
  const kind = describeKind(draft.kind)
  const isEditable = phase === 'writing'
  const isBusy = phase === 'queueing'
  const isSubmitted = phase === 'queued' || phase === 'parked'
  const field = useRef<HTMLTextAreaElement>(null)
  const closeButton = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (isEditable) field.current?.focus()
    // Sending disables the control that had the focus, which would leave the keyboard outside the dialog.
    else if (isSubmitted) closeButton.current?.focus()
  }, [isEditable, isSubmitted])

  if (phase === 'sent') {
    return (
      <>
        <DialogTitle>{kind.title}</DialogTitle>
        <div role="status" className="flex flex-col items-center gap-2 py-6 text-center">
          <SentGlyph size={28} />
          <p className="type-title-3">{kind.sentTitle}</p>
          <p className="mb-3 type-secondary text-ink-3">{kind.sentBody}</p>
          <Button autoFocus onClick={onClose}>
            {COPY.done}
          </Button>
        </div>
      </>
    )
  }
  return (
    <>
      <header className="flex items-start justify-between gap-4">
        <div className="flex flex-col gap-1.5">
          <DialogTitle>{kind.title}</DialogTitle>
          <DialogDescription>{kind.lede}</DialogDescription>
        </div>
        <IconButton aria-label={COPY.close} disabled={isBusy} onClick={onClose} className="absolute top-2 right-2">
          <CloseGlyph size={16} />
        </IconButton>
      </header>
      <fieldset disabled={!isEditable} className="flex min-w-0 flex-col gap-4">
        <SegmentedControl
          variant="pills"
          ariaLabel={COPY.kind}
          options={KIND_OPTIONS}
          value={kind.id}
          onChange={id => form.edit({ kind: id })}
          className="self-start"
        />
        <Textarea
          ref={field}
          aria-label={COPY.message}
          rows={6}
          maxLength={MAX_MESSAGE_LENGTH}
          placeholder={kind.placeholder}
          value={draft.message}
          onChange={event => form.edit({ message: event.target.value })}
          className="h-auto"
        />
        <ScreenshotZone
          screenshot={draft.screenshot}
          isReading={view.isReadingImage}
          isDragging={isDragging}
          onPick={form.pickScreenshot}
          onRemove={form.removeScreenshot}
        />
        <Alert text={view.imageError} />
        <div className="flex items-center justify-between gap-6">
          <div className="flex flex-col">
            <label htmlFor={DIAGNOSTICS_ID} className="type-secondary">
              {COPY.diagnostics}
            </label>
            <span className="type-caption text-ink-3">{COPY.diagnosticsCaption}</span>
          </div>
          <Switch
            id={DIAGNOSTICS_ID}
            disabled={!isEditable}
            checked={draft.attachDiagnostics}
            onCheckedChange={attachDiagnostics => form.edit({ attachDiagnostics })}
          />
        </div>
        {view.queuedNote && (
          <p role="status" className="type-secondary text-ink-2">
            {view.queuedNote}
          </p>
        )}
        <Alert text={view.error} />
      </fieldset>
      <DialogFooter>
        {phase === 'parked' && (
          <Button variant="tertiary" className="mr-auto" onClick={() => form.setConfirming(true)}>
            {COPY.discard}
          </Button>
        )}
        <Button ref={closeButton} variant="secondary" disabled={isBusy} onClick={onClose}>
          {isSubmitted ? COPY.close : COPY.cancel}
        </Button>
        <Button disabled={!view.canSend} onClick={form.send}>
          {sendLabel(view)}
        </Button>
      </DialogFooter>
    </>
  )
}

const Alert = ({ text }: { text: string | null }) =>
  text && (
    <p role="alert" className="type-secondary text-danger">
      {text}
    </p>
  )
