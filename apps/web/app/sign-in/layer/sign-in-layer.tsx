import { Dialog, DialogContent } from '@zenqo/ui/layers/dialog.tsx'
import { useEffect, useState, useSyncExternalStore } from 'react'
import { handNonceToDesktop } from '../../session/native/sign-in-nonce.ts'
import { detectClient } from '../client.ts'
import type { Message } from '../phone-flow/messages.ts'
import { createPhoneFlow, type PhoneFlow } from '../phone-flow/phone-flow.ts'
import { type PhoneSignInState, showsHeld, showsWelcome } from '../phone-flow/phone-sign-in.ts'
import { createSignInApi } from '../phone-flow/sign-in-api.ts'
import { type PhoneNumberInput, usePhoneNumber } from '../phone-number/use-phone-number.ts'
import { CodeStep } from './code-step.tsx'
import { HeldCard, WelcomeCard } from './cards.tsx'
import { TopRow } from './frame.tsx'
import { NumberStep } from './number-step.tsx'
import { TextStep } from './text-step.tsx'

const TITLE = 'Sign in or sign up'

export interface SignInLayerProps {
  open: boolean
  /** Leaves the sign-in. Without it the user has nowhere else to go, and nothing offers that. */
  onClose?: (() => void) | undefined
  /** "welcome" greets who has just signed in; "add-number" links a number to the account. Default: "number". */
  entry?: 'number' | 'welcome' | 'add-number'
  /** Shown at first. */
  firstMessage?: Message | null
}

/** Covers the window until the person is in. Every opening begins again. */
export function SignInLayer({ open, onClose, ...props }: SignInLayerProps) {
  // In the page's own root, whose text tells the self-check that the page has painted.
  const [place, setPlace] = useState<HTMLElement | null>(null)
  return (
    <div ref={setPlace}>
      <Dialog open={open} onOpenChange={isOpen => !isOpen && onClose?.()}>
        <DialogContent
          hideCloseButton
          container={place}
          aria-label={TITLE}
          className="m-0 h-dvh max-h-none w-screen max-w-none gap-0 rounded-none border-0 bg-canvas p-0 shadow-none"
        >
          <SignIn key={props.entry} onClose={onClose} {...props} />
        </DialogContent>
      </Dialog>
    </div>
  )
}

function SignIn({ onClose, entry = 'number', firstMessage = null }: Omit<SignInLayerProps, 'open'>) {
  const [flow] = useState(() =>
    createPhoneFlow({
      api: createSignInApi(),
      client: detectClient(),
      mode: entry === 'add-number' ? 'link' : 'signin',
      firstMessage,
      onNonce: handNonceToDesktop,
    }),
  )
  const state = useSyncExternalStore(flow.subscribe, flow.getState)
  // Here, so that the number is still there when the user comes back to it.
  const input = usePhoneNumber(state.phone, flow.setPhone)
  const isWaiting = useAccountState(flow, entry) && entry === 'welcome'

  const isDone = state.step === 'in' && !showsHeld(state) && !showsWelcome(state.inPath)
  useEffect(() => {
    if (isDone) onClose?.()
  }, [isDone, onClose])

  return (
    <div className="mx-auto flex min-h-full w-full max-w-[388px] flex-col px-6 pt-[clamp(40px,50vh-290px,136px)] pb-6">
      <TopRow onClose={onClose} onBack={isWaiting ? undefined : wayBack(state, flow, onClose)} />
      {!isWaiting && <Step state={state} flow={flow} input={input} onClose={onClose} />}
    </div>
  )
}

function wayBack(state: PhoneSignInState, flow: PhoneFlow, onClose: (() => void) | undefined) {
  if (state.step === 'number') return onClose
  if (state.step !== 'in') return flow.change
  // Who waits for an invitation can still come in with another number.
  return showsHeld(state) && !onClose ? flow.change : undefined
}

function Step({
  state,
  flow,
  input,
  onClose,
}: {
  state: PhoneSignInState
  flow: PhoneFlow
  input: PhoneNumberInput
  onClose: (() => void) | undefined
}) {
  if (state.step === 'number') return <NumberStep state={state} flow={flow} input={input} />
  if (state.step === 'code') return <CodeStep state={state} flow={flow} />
  if (state.step === 'text') return <TextStep state={state} flow={flow} />
  if (showsHeld(state)) return <HeldCard textQiro={state.textQiro} />
  return showsWelcome(state.inPath) ? <WelcomeCard onContinue={onClose} /> : null
}

/** Returns whether the account's state is still being read, for who is signed in already. */
function useAccountState(flow: PhoneFlow, entry: SignInLayerProps['entry']): boolean {
  const [isReading, setIsReading] = useState(entry !== 'number')
  useEffect(() => {
    if (entry !== 'number') void flow.readAccount(entry === 'welcome').then(() => setIsReading(false))
  }, [flow, entry])
  return isReading
}
