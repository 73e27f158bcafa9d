import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { formatInTz } from '@zenqo/ui/time/zones.ts'
import { isValid } from 'date-fns'
import { type ComponentProps, useRef, useState } from 'react'
import { fromWallClock } from '../../times/wall-clock.ts'
import { formatTime, readTime, type TimePart } from './read-time.ts'

const CalendarGlyph = SEMANTIC_ICONS['status.calendar']
const PLACEHOLDERS: Record<TimePart, string> = { date: 'Date', time: 'Time', both: 'Date and time' }

interface Edit {
  text: string
  /** The time before, from which the text takes what it leaves out. */
  former: Date
  isRead: boolean
  isLeft: boolean
}

interface TimeFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  part?: TimePart
  value: Date
  /** An IANA name. */
  zone: string
  /** The first in the calendar. */
  earliest?: Date | undefined
  now: () => Date
  /** While the text can't be read, the value is the one before. */
  onChange: (value: Date, isRead: boolean) => void
}

/** A time as text. It stays as it is typed until the field is left, and then shows what was read. */
export function TimeField(props: TimeFieldProps) {
  const { part = 'both', value, zone, earliest, now, onChange, className, ...attributes } = props
  const [edit, setEdit] = useState<Edit | null>(null)
  const field = useRef<HTMLInputElement>(null)
  const picker = useRef<HTMLInputElement>(null)
  const text = edit?.text ?? formatTime(value, zone, part)
  /** As the browser's calendar writes it. */
  const pickerValue = (time: Date | undefined) =>
    time && isValid(time) ? formatInTz(time, zone, part === 'date' ? 'yyyy-MM-dd' : "yyyy-MM-dd'T'HH:mm") : ''

  function take(typed: string) {
    // The first key replaces the selected text. An hour that is typed over a time is on the day that was shown.
    const isTypedOver = typed.length === 1 && text.length > 2
    const shown = isValid(value) ? value : now()
    const former = edit && !edit.isLeft && !isTypedOver ? edit.former : shown
    const read = readTime(typed, { part, now: now(), zone, language: navigator.language, former })
    setEdit({ text: typed, former, isRead: read !== null, isLeft: false })
    onChange(read ?? former, read !== null)
  }
  function pick(picked: string) {
    if (!picked) return
    setEdit(null)
    const hour = part === 'date' ? formatInTz(value, zone, "'T'HH:mm") : ''
    onChange(fromWallClock(new Date(`${picked}${hour}Z`), zone), true)
    // An hour that is typed next replaces the text, as when the field is entered.
    setTimeout(() => field.current?.select())
  }

  return (
    <span data-time-field="" className={cn('relative flex min-w-0 items-center', part === 'time' ? 'w-21' : 'flex-1')}>
      <input
        ref={field}
        autoComplete="off"
        spellCheck={false}
        placeholder={PLACEHOLDERS[part]}
        aria-invalid={edit !== null && edit.isLeft && !edit.isRead}
        value={text}
        onChange={event => take(event.target.value)}
        onFocus={event => event.target.select()}
        onMouseDown={event => {
          if (document.activeElement === event.currentTarget) return
          // The browser would set the cursor, and end the selection.
          event.preventDefault()
          event.currentTarget.focus()
        }}
        onBlur={() => setEdit(edit && !edit.isRead ? { ...edit, isLeft: true } : null)}
        className={cn(className, 'aria-invalid:text-danger aria-invalid:placeholder:text-danger')}
        {...attributes}
      />
      {part === 'both' && edit?.isRead && (
        // Before the field is left, as that can be by a click on Send.
        <span aria-hidden="true" className="mr-8 shrink-0 text-ink-3">
          {formatTime(value, zone)}
        </span>
      )}
      {part !== 'time' && !attributes.readOnly && (
        <>
          <IconButton
            size="sm"
            tabIndex={-1}
            aria-label="Open calendar"
            title="Open calendar"
            onClick={() => {
              field.current?.focus()
              picker.current?.showPicker()
            }}
            className="absolute right-0"
          >
            <CalendarGlyph />
          </IconButton>
          <input
            ref={picker}
            type={part === 'date' ? 'date' : 'datetime-local'}
            tabIndex={-1}
            aria-hidden="true"
            min={pickerValue(earliest)}
            value={pickerValue(value)}
            onChange={event => pick(event.target.value)}
            className="pointer-events-none absolute right-0 bottom-0 size-0 opacity-0"
          />
        </>
      )}
    </span>
  )
}
