import { useDispatchCreateTask } from '@zenqo/hooks/local-actions/work.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { isSameMentionValue } from '@zenqo/ui/mentions/mention-value.ts'
import { useState } from 'react'
import { toast } from 'sonner'
import { ComposerBox } from '../pieces/composer-box.tsx'
import { useComposerText } from '../pieces/use-composer-text.ts'
import { openMentionPicker } from '../shell-signals/mention-picker.ts'
import { DetectionChip } from './composer/detection-chip.tsx'
import {
  detectPriority,
  initialReminder,
  prepareReminderText,
  reminderDetectionText,
} from './composer/reminder-text.ts'
import { type DetectedDate, useDetectedDate } from './composer/use-detected-date.ts'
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
  const [initial] = useState(() => initialReminder(contact))
  const field = newReminderField(contact?.id)
  const { input, value, busy, change, save, discard } = useComposerText({ field, initial, onFinished })
  const [dismissed, setDismissed] = useState(NONE_DISMISSED)
  const text = reminderDetectionText(value)
  const detected = useDetectedDate(text)
  const unlessDismissed = (date: DetectedDate | null) => (date?.match === dismissed.date ? null : date)
  const date = unlessDismissed(detected.date)
  const priority = detectPriority(text, dismissed.priority)
  const isBlank = value.plainText.trim() === ''

  function submit() {
    if (isBlank) return
    void save(async () => {
      const dueDate = unlessDismissed(await detected.detect())
      const { plainText: title, mentions } = prepareReminderText(
        value,
        dueDate?.match,
        priority?.match,
        dueDate?.isNeeded,
      )
      const result = await createTask({
        title,
        ...(dueDate && { dueAt: dueDate.at }),
        ...(priority && { priority: priority.priority }),
        ...(mentions.length > 0 && { mentions: [...mentions] }),
      })
      if (!result.ok) {
        toast.error("Couldn't create reminder", { description: result.message, duration: FAILURE_TOAST_MS })
        // The text returns to the field, but the chips that were dismissed must not.
        setDismissed(dismissed)
      }
      // On the reminders page a new row shows it, but one that is due later is in another tab.
      else if (contact || dueDate) toast.success('Reminder created', { description: dueDate?.label })
      return result.ok
    })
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
        onChange(next) {
          change(next)
          // The next reminder begins with its own chips.
          if (!next.plainText) setDismissed(NONE_DISMISSED)
        },
        onRequestPicker: openMentionPicker,
      }}
      labels={LABELS}
      busy={busy}
      isBlank={isBlank}
      isDirty={!isSameMentionValue(value, initial)}
      isClosable={onFinished !== undefined}
      onSave={submit}
      onDiscard={discard}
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
