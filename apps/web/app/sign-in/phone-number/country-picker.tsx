import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Dialog, DialogContent } from '@zenqo/ui/layers/dialog.tsx'
import { Popover, PopoverAnchor, PopoverContent, PopoverTrigger } from '@zenqo/ui/layers/popover.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { type ReactNode, useId, useRef, useState } from 'react'
import { CountrySearch } from './country-search.tsx'
import { type CountryCode, dialOf } from './phone-number.ts'
import { flagOf, hasFlags } from './flags.ts'

const LABEL = 'Country'
/** In a narrower window the countries open as a sheet. */
const SHEET_BELOW_PX = 600

const ExpandGlyph = SEMANTIC_ICONS['navigation.expand']

export interface CountryPickerProps {
  value: CountryCode
  /** Listed first. */
  detected: CountryCode
  onChange: (code: CountryCode) => void
  /** Default: false. */
  disabled?: boolean
  /** Shows the calling code alone, as text. Default: false. */
  plain?: boolean
  /** Of the frame around the picker and `children`, to which the list of countries lines up. */
  className?: string
  /** The field for the national number. */
  children: ReactNode
}

/** Chooses the country of a phone number, in one frame with the number's field. */
export function CountryPicker(props: CountryPickerProps) {
  const { value, detected, onChange, disabled = false, plain = false, className, children } = props
  const [open, setOpen] = useState(false)
  const [isSheet, setIsSheet] = useState(false)
  const search = useRef<HTMLInputElement>(null)
  const trigger = useRef<HTMLButtonElement>(null)
  const dialId = useId()

  /** Where the user goes on after the choice. */
  const numberField = () => trigger.current?.parentElement?.querySelector('input')
  const changeOpen = (next: boolean, { reason }: { reason: string }) => {
    if (next) setIsSheet(window.innerWidth < SHEET_BELOW_PX)
    setOpen(next)
    // At once: what is typed while the list fades belongs to the number.
    if (reason === 'escape-key') numberField()?.focus()
  }
  const countries = (
    <CountrySearch
      field={search}
      value={value}
      detected={detected}
      onChoose={code => {
        onChange(code)
        setOpen(false)
        numberField()?.focus()
      }}
    />
  )

  return (
    <Popover open={open && !isSheet} onOpenChange={changeOpen}>
      <PopoverAnchor className={className}>
        <PopoverTrigger
          ref={trigger}
          disabled={disabled}
          aria-label={LABEL}
          aria-haspopup="listbox"
          aria-describedby={dialId}
          className={cn(
            '-mx-1.5 flex h-8 shrink-0 items-center gap-1.5 rounded-md px-1.5 text-ink-2 tabular-nums',
            focusRing,
          )}
        >
          {!plain && hasFlags() && <span aria-hidden="true">{flagOf(value)}</span>}
          <span id={dialId}>{dialOf(value)}</span>
          {!plain && <ExpandGlyph size={12} aria-hidden="true" className="text-ink-4" />}
        </PopoverTrigger>
        {children}
      </PopoverAnchor>
      <PopoverContent
        align="start"
        sideOffset={6}
        initialFocus={search}
        finalFocus={numberField}
        aria-label={LABEL}
        className="flex max-h-[min(320px,var(--available-height))] w-[max(280px,var(--anchor-width))] flex-col overflow-hidden p-0"
      >
        {countries}
      </PopoverContent>
      <Dialog open={open && isSheet} onOpenChange={setOpen}>
        <DialogContent
          hideCloseButton
          initialFocus={search}
          finalFocus={numberField}
          aria-label={LABEL}
          className="top-auto mb-0 h-[70dvh] w-screen max-w-none gap-0 overflow-hidden rounded-b-none p-0 pb-[env(safe-area-inset-bottom)]"
        >
          {countries}
        </DialogContent>
      </Dialog>
    </Popover>
  )
}
