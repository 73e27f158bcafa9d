import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react'
import { detectClient } from '../client.ts'
import { createPhoneFlow, type PhoneFlow } from '../phone-flow/phone-flow.ts'
import type { PhoneSignInState } from '../phone-flow/phone-sign-in.ts'
import { createSignInApi, type SignInApi } from '../phone-flow/sign-in-api.ts'
import { type PhoneNumberInput, usePhoneNumber } from '../phone-number/use-phone-number.ts'

export interface IMessageFlowOptions {
  /** "phone": the user holds the iPhone with which to text. */
  variant: 'desktop' | 'phone'
  /** To link again; null for a first link. */
  initialPhone: string | null
  onLinked: () => void
  /** Default: the product server's. */
  api?: SignInApi
  /** Default: has the system open the link. */
  openMessages?: (smsUrl: string) => void
}

export interface IMessageFlow extends PhoneFlow {
  state: PhoneSignInState
  input: PhoneNumberInput
  /** Takes the number, and on the phone opens Messages where the user has to text. */
  textQiro(): Promise<void>
}

/** Links an iMessage number to the account that is signed in. */
export function useIMessageFlow(options: IMessageFlowOptions): IMessageFlow {
  const { variant, initialPhone, onLinked, api, openMessages = url => location.assign(url) } = options
  const [flow] = useState(() =>
    createPhoneFlow({ api: api ?? createSignInApi(), client: detectClient(), mode: 'link' }),
  )
  const state = useSyncExternalStore(flow.subscribe, flow.getState)
  const input = usePhoneNumber(state.phone, flow.setPhone)

  const prefill = useEffectEvent(() => initialPhone && input.setNumber(input.country, initialPhone))
  useEffect(() => void prefill(), [])
  const notifyLinked = useEffectEvent(onLinked)
  useEffect(() => {
    if (state.step === 'in') notifyLinked()
  }, [state.step])

  return {
    ...flow,
    state,
    input,
    async textQiro() {
      await flow.submitNumber()
      const { step, smsUrl } = flow.getState()
      if (variant === 'desktop' || step !== 'text' || smsUrl === null) return
      flow.textOpened()
      openMessages(smsUrl)
    },
  }
}
