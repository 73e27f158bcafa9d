import { useDispatchCreateTask } from '@zenqo/hooks/local-actions/work.ts'
import { useUnsavedInput } from '@zenqo/hooks/unsaved-input.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import type { MentionInputHandle } from '@zenqo/ui/mentions/mention-input.tsx'
import { isSameMentionValue, type MentionValue } from '@zenqo/ui/mentions/mention-value.ts'
import { useRef, useState } from 'react'
import { toast } from 'sonner'
import { ComposerBox } from '../pieces/composer-box.tsx'
import { openMentionPicker } from '../shell-signals/mention-picker.ts'
import { DetectionChip } from './composer/detection-chip.tsx'
import {
  detectPriority,
  initialReminder,
  prepareReminderText,
  reminderDetectionText,
} from './composer/reminder-text.ts'
import { useDetectedDate } from './composer/use-detected-date.ts'
import { PriorityDot } from './priority-dot.tsx'

const CalendarGlyph = SEMANTIC_ICONS['status.calendar']
const FAILURE_TOAST_MS = 4000
const PLACEHOLDER = 'Add a reminder… (⌘+Enter to save · @ to mention · type a date or !1/!2/!3)'
const LABELS = { save: 'Create reminder', discard: 'Discard reminder', discardQuestion: 'Discard this reminder draft?' }
const NONE_DISMISSED: { date: string | null; priority: string | null } = { date: null, priority: null }

/** Names the unfinished new reminder, which is another one on each person's page. */
export const newReminderField = (contactId = '') => `new-reminder.${contactId}`

export interface TaskComposerProps {
  /** Prefills a follow-up with this person. */
  contact?: { id: string; fullName: string }
  /** Called after a creation and after a discard. */
  onFinished?: () => void
}

/** Makes a reminder from a sentence such as "call tomorrow !1". */
export function TaskComposer({ contact, onFinished }: TaskComposerProps) {
  const createTask = useDispatchCreateTask()
  const input = useRef<MentionInputHandle>(null)
  const [initial] = useState(() => initialReminder(contact))
  const [typed, setTyped] = useUnsavedInput<MentionValue>(newReminderField(contact?.id))
  const value = typed ?? initial
  const [dismissed, setDismissed] = useState(NONE_DISMISSED)
  const [busy, setBusy] = useState(false)
  const text = reminderDetectionText(value)
  const detected = useDetectedDate(text)
  const date = detected?.match === dismissed.date ? null : detected
  const priority = detectPriority(text, dismissed.priority)
  const isBlank = value.plainText.trim() === ''

  async function submit() {
    if (isBlank || busy) return
    const { plainText: title, mentions } = prepareReminderText(value, date?.match, priority?.match)
    setBusy(true)
    const result = await createTask({
      title,
      ...(date && { dueAt: date.at }),
      ...(priority && { priority: priority.priority }),
      ...(mentions.length > 0 && { mentions: [...mentions] }),
    })
    setBusy(false)
    if (!result.ok) {
      toast.error("Couldn't create reminder", { description: result.message, duration: FAILURE_TOAST_MS })
      return
    }
    // On the reminders page the new row shows it.
    if (contact) toast.success('Reminder created')
    finish()
  }

  function finish() {
    input.current?.reset()
    setTyped(null)
    setDismissed(NONE_DISMISSED)
    onFinished?.()
  }

  return (
    <ComposerBox
      input={{
        ref: input,
        ariaLabel: 'New reminder',
        placeholder: PLACEHOLDER,
        autoFocus: contact !== undefined,
        defaultValue: value,
        className: 'type-secondary',
        onChange: next => setTyped(isSameMentionValue(next, initial) ? null : next),
        onRequestPicker: openMentionPicker,
      }}
      labels={LABELS}
      busy={busy}
      isBlank={isBlank}
      isDirty={!isSameMentionValue(value, initial)}
      isClosable={onFinished !== undefined}
      onSave={() => void submit()}
      onDiscard={finish}
    >
      {date && (
        <DetectionChip
          kind="date"
          value={date.label}
          mark={<CalendarGlyph aria-hidden="true" size={12} />}
          onRemove={() => setDismissed({ ...dismissed, date: date.match })}
        />
      )}
      {priority && (
        <DetectionChip
          kind="priority"
          value={priority.priority}
          mark={<PriorityDot priority={priority.priority} />}
          onRemove={() => setDismissed({ ...dismissed, priority: priority.match })}
        />
      )}
    </ComposerBox>
  )
}
