/*
 * Asks for the phone number, to sign in with or to add to an account, and offers the other ways in
 * below. The field writes to input, which the layer owns, so the number is still there after a
 * later step. Submitting hands over to the flow, and the state that results decides what the layer
 * shows next.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { track } from '../../telemetry/track.ts'
import type { FormEvent } from 'react'
import { websiteUrl } from '../../window/website.ts'
import type { PhoneFlow } from '../phone-flow/phone-flow.ts'
import { canContinue, type PhoneSignInState } from '../phone-flow/phone-sign-in.ts'
import { IMESSAGE_ICON, PhoneField } from '../phone-number/phone-field.tsx'
import type { PhoneNumberInput } from '../phone-number/use-phone-number.ts'
import { MessageLine } from '../pieces/message-line.tsx'
import { Providers } from './providers.tsx'
import { StepHeading, WIDE_BUTTON } from './frame.tsx'

/**
 * The headings are keyed by the flow's mode, so a further mode needs one here.
 */
const COPY = {
  heading: { signin: 'Sign in or sign up', link: 'Add your number' },
  label: 'iMessage number',
  continue: 'Continue',
  continuing: 'Continuing…',
}
/**
 * A fixed id, so the page can hold just one of these steps at a time.
 */
const FIELD_ID = 'si-phone'

export function NumberStep({
  state,
  flow,
  input,
}: {
  state: PhoneSignInState
  flow: PhoneFlow
  input: PhoneNumberInput
}) {
  const submit = (event: FormEvent) => {
    // Otherwise the browser would load the page anew, and the flow, which lives in memory, would
    // be lost.
    event.preventDefault()
    // Counts a start only when the number can be sent, and not when a number is being linked, as
    // that person is signed in already. The flow gets the submit in either case.
    if (canContinue(state) && state.mode === 'signin') track('account:signin_start', { method: 'phone' })
    void flow.submitNumber()
  }
  return (
    <>
      <StepHeading>{COPY.heading[state.mode]}</StepHeading>
      <form noValidate onSubmit={submit} className="flex flex-col gap-4">
        <div className="flex flex-col gap-2.5">
          <label htmlFor={FIELD_ID} className="flex items-center gap-2 type-label text-ink-2">
            <img src={IMESSAGE_ICON} alt="" className="size-4" />
            {COPY.label}
          </label>
          <PhoneField id={FIELD_ID} input={input} busy={state.busy} autoFocus />
        </div>
        <Consent />
        <Button type="submit" disabled={!canContinue(state)} className={WIDE_BUTTON}>
          {state.busy ? COPY.continuing : COPY.continue}
        </Button>
        <MessageLine message={state.message} />
      </form>
      <Providers state={state} flow={flow} />
    </>
  )
}

/** Both pages are on the website, which opens in the user's browser. */
const Consent = () => (
  <p className="type-caption text-ink-4">
    {'By continuing you agree to the '}
    <WebsiteLink path="/terms">terms</WebsiteLink>
    {' and the '}
    <WebsiteLink path="/privacy">privacy policy</WebsiteLink>.
  </p>
)

/**
 * Opens apart from this window, so a half-finished sign-in stays as it is. With noreferrer the
 * website isn't told which page the visit came from.
 */
const WebsiteLink = ({ path, children }: { path: string; children: string }) => (
  <a
    href={websiteUrl(path)}
    target="_blank"
    rel="noreferrer"
    className="text-ink-3 underline decoration-ink-5 underline-offset-2 transition-colors hover:text-ink-1"
  >
    {children}
  </a>
)
