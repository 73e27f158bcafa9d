/*
 * Tells what linking entails and asks for the number, in one form for both variants. Submitting
 * goes to flow.textQiro, which sends the number and on the phone also opens Messages; the sheet
 * shows the next step once the flow's state has moved on. The typed number lives in flow.input,
 * outside this component, so it outlasts the step.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { DialogDescription, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { type FormEvent, useId } from 'react'
import { canContinue } from '../phone-flow/phone-sign-in.ts'
import { IMESSAGE_ICON, PhoneField } from '../phone-number/phone-field.tsx'
import { MessageLine } from '../pieces/message-line.tsx'
import { ConsentArt } from '@zenqo/ui/icons/consent-art.tsx'
import { IMESSAGE_COPY as COPY } from './copy.ts'
import type { IMessageFlow, IMessageFlowOptions } from './use-imessage-flow.ts'

/**
 * The capital first letter matters: JSX would take a lower-case name for an HTML element.
 */
const CheckGlyph = SEMANTIC_ICONS['status.selection']

export function ConsentStep({ flow, variant }: { flow: IMessageFlow; variant: IMessageFlowOptions['variant'] }) {
  const { state } = flow
  // Ties the label to the field with an id that no other useId on the page shares.
  const fieldId = useId()
  // Besides the looks this decides the focus: the field has it from the start on the desktop, but
  // not on the phone.
  const isPhone = variant === 'phone'
  // Without preventDefault the browser would submit the form itself and reload the page. A number
  // that can't continue yet merely dims the button through aria-disabled, so a press still gets
  // here and on to the flow. Being busy disables the button for real, which blocks Enter in the
  // field too.
  const submit = (event: FormEvent) => {
    event.preventDefault()
    void flow.textQiro()
  }
  return (
    <form noValidate onSubmit={submit} className="flex flex-col gap-5">
      {!isPhone && <DialogTitle className="sr-only">{COPY.title}</DialogTitle>}
      <ConsentArt dark className="mt-4" tile={<img src={IMESSAGE_ICON} alt="" className="size-full" />} />
      {isPhone ? (
        <p className="type-title-3 text-center text-balance text-ink-1">{COPY.lede}</p>
      ) : (
        <DialogDescription className="type-title-3 text-center text-balance text-ink-1">{COPY.lede}</DialogDescription>
      )}
      <ul className="flex flex-col gap-3.5">
        {COPY.checks.map(({ title, line }) => (
          <li key={title} className="flex gap-3">
            <CheckGlyph size={16} aria-hidden="true" className="mt-0.5 shrink-0 text-brand" />
            <div className={isPhone ? 'type-body' : 'type-secondary'}>
              <p className="text-ink-1">{title}</p>
              <p className="text-ink-3">{line}</p>
            </div>
          </li>
        ))}
      </ul>
      <div className="flex flex-col gap-2.5">
        <label htmlFor={fieldId} className="type-label text-ink-2">
          {COPY.label}
        </label>
        <PhoneField id={fieldId} input={flow.input} busy={state.busy} plain autoFocus={!isPhone} />
      </div>
      <MessageLine message={state.message} />
      <Button
        type="submit"
        size="lg"
        disabled={state.busy}
        aria-disabled={!canContinue(state)}
        className={cn('aria-disabled:opacity-(--state-disabled-opacity)', isPhone && 'h-12 w-full')}
      >
        {COPY.cta}
      </Button>
      <p className="text-center type-caption text-ink-4">{isPhone ? COPY.phoneFoot : COPY.foot}</p>
    </form>
  )
}
