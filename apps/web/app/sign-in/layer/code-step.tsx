/*
 * Shows the step of the full-window sign-in in which the code is entered. What is on screen
 * follows from the state passed in, and what the user does goes back to the flow: a code, a resend
 * or a change of number. The other ways in stay on offer below.
 */
import type { PhoneFlow } from '../phone-flow/phone-flow.ts'
import { type PhoneSignInState, RESEND_AFTER_MS, resendLeftMs, showNoOtp } from '../phone-flow/phone-sign-in.ts'
import { CodeField } from '../pieces/code-field.tsx'
import { MessageLine } from '../pieces/message-line.tsx'
import { NumberLine } from '../pieces/number-line.tsx'
import { Resend } from '../pieces/resend.tsx'
import { Providers } from './providers.tsx'
import { StepHeading } from './frame.tsx'

const HEADING = 'Enter your OTP.'
const NO_OTP_LINE = "No OTP yet? Open Messages. Qiro's reply says what's wrong."

/**
 * The bar's width is the share of the wait that is left: half of RESEND_AFTER_MS gives a scale of
 * 0.5. Its key is the time the code was sent, so a new code mounts a new bar that starts at its
 * full share. Without the key the old bar would take a second to grow back.
 */
export const CodeStep = ({ state, flow }: { state: PhoneSignInState; flow: PhoneFlow }) => (
  <>
    <StepHeading>{HEADING}</StepHeading>
    <div className="flex flex-col gap-4">
      <NumberLine phone={state.phone.trim()} onChange={flow.change} />
      <CodeField state={state} onCode={text => void flow.enterCode(text)} />
      <div className="flex flex-col gap-2.5">
        <ResendProgress key={state.codeSentAt} leftMs={resendLeftMs(state)} />
        <Resend state={state} onResend={() => void flow.resend()} />
      </div>
      <MessageLine message={state.message} />
      {showNoOtp(state) && <p className="type-secondary text-ink-3">{NO_OTP_LINE}</p>}
    </div>
    <Providers state={state} flow={flow} />
  </>
)

/** Empties until another code can be asked for. */
const ResendProgress = ({ leftMs }: { leftMs: number }) => (
  <div aria-hidden="true" className="h-0.5 overflow-hidden rounded-pill bg-hairline">
    <div
      className="h-full origin-left rounded-pill bg-ink-4 transition-transform duration-1000 ease-linear"
      style={{ transform: `scaleX(${leftMs / RESEND_AFTER_MS})` }}
    />
  </div>
)
