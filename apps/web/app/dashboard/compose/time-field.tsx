import { TZDate } from '@date-fns/tz'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { format, isValid } from 'date-fns'
import { type ComponentProps, useRef, useState } from 'react'
import { formatTime, type LocalTime, readTime } from './read-time.ts'

const CalendarGlyph = SEMANTIC_ICONS['status.calendar']
const PLACEHOLDERS = { date: 'Date', time: 'Time' }

/** What the clock of the zone shows, by default the device's. Empty if the date is invalid. */
export const toLocalTime = (date: Date, zone?: string): LocalTime =>
  isValid(date) ? format(zone ? new TZDate(date, zone) : date, "yyyy-MM-dd'T'HH:mm") : ''

interface Edit {
  text: string
  /** The time before, from which the text takes what it leaves out. */
  former: LocalTime
  entered: LocalTime
  isRead: boolean
  isShorter: boolean
  isLeft: boolean
}

interface TimeFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  /** Absent if the field has both. */
  part?: 'date' | 'time'
  value: LocalTime
  /** The first in the calendar. For an event's end, that is the start. */
  earliest?: LocalTime | undefined
  /** What the clock shows in the field's zone. Default: the device's. */
  now?: LocalTime
  /** While the text can't be read, the value is the one before. */
  onChange: (value: LocalTime, isRead: boolean) => void
}

/** A time as text. It stays as it is typed until the field is left, and then shows what was read. */
export function TimeField({ part, value, earliest, now, onChange, className, ...attributes }: TimeFieldProps) {
  const [edit, setEdit] = useState<Edit | null>(null)
  const field = useRef<HTMLInputElement>(null)
  const picker = useRef<HTMLInputElement>(null)
  const { language } = navigator
  const pickerValue = (time: LocalTime) => (part ? time.slice(0, 'yyyy-MM-dd'.length) : time)
  const text = edit?.text ?? formatTime(value, { language, part })

  function take(typed: string) {
    const isShorter = typed.length < text.length
    // "10:00" that replaces "1/14 9:00" is on that day too. What replaces a mere "1/1" or "6:00" takes nothing from it.
    const isReplaced = isShorter && edit?.isShorter === false && edit.text.includes(' ')
    const former = !edit || edit.isLeft || isReplaced ? value : edit.former
    const entered = !edit || edit.isLeft ? value : edit.entered
    const start = part ? undefined : earliest
    const read = readTime(typed, { language, part, now: now ?? toLocalTime(new Date()), former, entered, start })
    setEdit({ text: typed, former, entered, isRead: read !== null, isShorter, isLeft: false })
    onChange(read ?? former, read !== null)
  }
  function pick(picked: string) {
    if (!picked) return
    setEdit(null)
    onChange(picked + value.slice(picked.length), true)
    // An hour that is typed next replaces the text, as when the field is entered.
    setTimeout(() => field.current?.select())
  }

  return (
    <span data-time-field="" className={cn('relative flex min-w-0 items-center', part === 'time' ? 'w-21' : 'flex-1')}>
      <input
        ref={field}
        autoComplete="off"
        spellCheck={false}
        placeholder={part ? PLACEHOLDERS[part] : 'Date and time'}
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
      {!part && edit?.isRead && (
        // Before the field is left, as that can be by a click on Send.
        <span aria-hidden="true" className="mr-8 shrink-0 text-ink-3">
          {formatTime(value, { language })}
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
            type={part ?? 'datetime-local'}
            tabIndex={-1}
            aria-hidden="true"
            min={earliest && pickerValue(earliest)}
            value={pickerValue(value)}
            onChange={event => pick(event.target.value)}
            className="pointer-events-none absolute right-0 bottom-0 size-0 opacity-0"
          />
        </>
      )}
    </span>
  )
}
