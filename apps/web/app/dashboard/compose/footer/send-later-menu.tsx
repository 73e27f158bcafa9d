import { Button } from '@zenqo/ui/buttons/button.tsx'
import { fieldClasses } from '@zenqo/ui/forms/input.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import {
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { detectBrowserTimezone } from '@zenqo/ui/time/zones.ts'
import { useEffect, useState } from 'react'
import { formatTime } from '../times/read-time.ts'
import { TimeField } from '../times/time-field.tsx'
import { formatSendLater, sendLaterPresets } from './send-later.ts'

const CalendarGlyph = SEMANTIC_ICONS['status.calendar']

interface SendLaterMenuProps {
  value: Date | null
  now: () => Date
  onPick: (date: Date) => void
  /** Null when the fields are gone. */
  onPendingTime: (time: PendingTime | null) => void
}

/** What stands in the fields until "Set" is pressed. */
export interface PendingTime {
  /** Null while it can't be set. */
  at: Date | null
  /** Whether the fields are still as they were opened. */
  isProposed: boolean
}

/** The menu's items. Their times count from the moment it opened, so that they don't move under the pointer. */
export function SendLaterMenu({ value, now, onPick, onPendingTime }: SendLaterMenuProps) {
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
        <CustomTime
          start={value ?? presets[0].at}
          earliest={opened}
          now={now}
          onPick={onPick}
          onPendingTime={onPendingTime}
        />
      ) : (
        <DropdownMenuItem closeOnClick={false} onSelect={() => setCustom(true)}>
          <CalendarGlyph size={16} className="text-ink-3" />
          Pick date and time…
        </DropdownMenuItem>
      )}
    </>
  )
}

interface CustomTimeProps extends Pick<SendLaterMenuProps, 'now' | 'onPick' | 'onPendingTime'> {
  start: Date
  earliest: Date
}

function CustomTime({ start, earliest, now, onPick, onPendingTime }: CustomTimeProps) {
  const [typed, setTyped] = useState<Date>()
  const [isDayRead, setDayRead] = useState(true)
  const [isHourRead, setHourRead] = useState(true)
  const time = typed ?? start
  const timeMs = time.getTime()
  const isProposed = !typed
  const isValid = isDayRead && isHourRead && time > earliest
  useEffect(() => {
    // A proposed time that has passed must not keep the user from sending.
    if (!isProposed || isValid) onPendingTime({ at: isValid ? new Date(timeMs) : null, isProposed })
    return () => onPendingTime(null)
  }, [isProposed, timeMs, isValid, onPendingTime])
  const zone = detectBrowserTimezone() ?? 'UTC'
  const common = { zone, now, value: time }
  return (
    <form
      role="presentation"
      className="flex flex-wrap items-center gap-1.5 p-1"
      // The menu would take digits and arrows for its own navigation.
      onKeyDown={event => event.key !== 'Escape' && event.stopPropagation()}
      onSubmit={event => {
        event.preventDefault()
        if (isValid) onPick(time)
      }}
    >
      <TimeField
        {...common}
        part="date"
        aria-label="Date"
        autoFocus
        earliest={earliest}
        onChange={(next, isRead) => {
          setTyped(next)
          setDayRead(isRead)
        }}
        className={cn(fieldClasses, 'h-8 pr-7 pl-2 text-sm')}
      />
      <TimeField
        {...common}
        part="time"
        aria-label="Time"
        onChange={(next, isRead) => {
          setTyped(next)
          setHourRead(isRead)
        }}
        className={cn(fieldClasses, 'h-8 px-2 text-sm')}
      />
      <Button type="submit" size="sm" disabled={!isValid}>
        Set
      </Button>
      <p className="w-full px-2 text-xs whitespace-pre text-ink-3">{isValid ? formatTime(time, zone) : ' '}</p>
    </form>
  )
}
