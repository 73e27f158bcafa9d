import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Input } from '@zenqo/ui/forms/input.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import {
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import { useState } from 'react'
import { useTypedDate } from '../typed-date.ts'
import { formatSendLater, parseLocalDateTime, sendLaterPresets, toDateField, toTimeField } from './send-later.ts'

const CalendarGlyph = SEMANTIC_ICONS['status.calendar']

interface SendLaterMenuProps {
  value: Date | null
  now: () => Date
  onPick: (date: Date) => void
}

/** The menu's items. Their times count from the moment it opened, so that they don't move under the pointer. */
export function SendLaterMenu({ value, now, onPick }: SendLaterMenuProps) {
  const [opened] = useState(now)
  const [isCustom, setCustom] = useState(false)
  const presets = sendLaterPresets(opened)
  return (
    <>
      <DropdownMenuLabel>Send later</DropdownMenuLabel>
      <DropdownMenuRadioGroup value={value?.getTime() ?? null}>
        {presets.map(({ id, label, at }) => (
          <DropdownMenuRadioItem key={id} value={at.getTime()} onClick={() => onPick(at)}>
            {label}
            <span className="ml-auto text-ink-3 tabular-nums">{formatSendLater(at, opened)}</span>
          </DropdownMenuRadioItem>
        ))}
      </DropdownMenuRadioGroup>
      <DropdownMenuSeparator />
      {isCustom ? (
        <CustomTime start={value ?? presets[0].at} earliest={opened} onPick={onPick} />
      ) : (
        <DropdownMenuItem closeOnClick={false} onSelect={() => setCustom(true)}>
          <CalendarGlyph size={16} className="text-ink-3" />
          Pick date and time…
        </DropdownMenuItem>
      )}
    </>
  )
}

function CustomTime({ start, earliest, onPick }: { start: Date; earliest: Date; onPick: (date: Date) => void }) {
  const [day, setDay] = useState(toDateField(start))
  const [time, setTime] = useState(toTimeField(start))
  const picked = parseLocalDateTime(`${day}T${time}`)
  const isValid = picked !== null && picked > earliest
  const typedDate = useTypedDate(setDay)
  const typedTime = useTypedDate(setTime)
  return (
    <form
      role="presentation"
      className="flex items-center gap-1.5 p-1"
      // The menu would take digits and arrows for its own navigation.
      onKeyDown={event => event.key !== 'Escape' && event.stopPropagation()}
      onSubmit={event => {
        event.preventDefault()
        if (isValid) onPick(picked)
      }}
    >
      <Input
        type="date"
        aria-label="Date"
        autoFocus
        min={toDateField(earliest)}
        value={day}
        onChange={event => setDay(event.target.value)}
        {...typedDate}
        className="h-8 px-2 text-sm"
      />
      <Input
        type="time"
        aria-label="Time"
        value={time}
        onChange={event => setTime(event.target.value)}
        {...typedTime}
        className="h-8 w-auto px-2 text-sm"
      />
      <Button type="submit" size="sm" disabled={!isValid}>
        Set
      </Button>
    </form>
  )
}
