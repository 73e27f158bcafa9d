/*
 * Offers Google and Microsoft where the state allows it. A click records the start and asks the
 * desktop host to open the system's browser. The result doesn't come back through this component,
 * so success changes nothing here and a failed opening is reported to the flow.
 */
import type { LoginProvider } from '@zenqo/contracts/desktop/sign-in.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { signInMethodOf } from '../../telemetry/sign-in-method.ts'
import { track } from '../../telemetry/track.ts'
import { startProviderSignIn } from '../client.ts'
import type { PhoneFlow } from '../phone-flow/phone-flow.ts'
import { type PhoneSignInState, showProviders } from '../phone-flow/phone-sign-in.ts'
import { WIDE_BUTTON } from './frame.tsx'
import { GoogleMark, MicrosoftMark } from './provider-marks.tsx'

/**
 * The keys google and azure are also the provider ids passed on below; azure is the one for
 * Microsoft.
 */
const COPY = { or: 'or', google: 'Continue with Google', azure: 'Continue with Microsoft' }

/** The ways in that lead through the system's browser. */
export function Providers({ state, flow }: { state: PhoneSignInState; flow: PhoneFlow }) {
  if (!showProviders(state)) return null
  // Builds a click handler for one provider.
  const startWith = (provider: LoginProvider) =>
    onSingleClick(async () => {
      // Recorded before the browser opens, so a start that then fails is counted too.
      track('account:signin_start', { method: signInMethodOf(provider) })
      // False has two causes: there is no desktop host, or its openLogin failed or gave no attempt
      // id. Both end in the same report to the flow.
      if (!(await startProviderSignIn(provider))) flow.providerFailed()
    })
  return (
    <div className="mt-6 flex flex-col gap-2.5">
      <div className="mb-3.5 flex items-center gap-4 type-caption text-ink-4 before:grow before:border-t before:border-hairline after:grow after:border-t after:border-hairline">
        {COPY.or}
      </div>
      <Button variant="secondary" className={cn(WIDE_BUTTON, 'gap-2.5')} onClick={startWith('google')}>
        <GoogleMark className="size-[18px]" />
        {COPY.google}
      </Button>
      <Button variant="secondary" className={cn(WIDE_BUTTON, 'gap-2.5')} onClick={startWith('azure')}>
        <MicrosoftMark className="size-[17px]" />
        {COPY.azure}
      </Button>
    </div>
  )
}
