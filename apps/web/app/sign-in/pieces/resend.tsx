import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { resendReady, type PhoneSignInState, resendKind, resendLeftMs, timerText } from '../phone-flow/phone-sign-in.ts'

const LABEL = 'Resend'

/** Counts down until the user can have another code. Who has to text for it gets the link for that. */
export function Resend({
  state,
  isLarge = false,
  onResend,
}: {
  state: PhoneSignInState
  /** For fingers. Default: false. */
  isLarge?: boolean
  onResend: () => void
}) {
  const isReady = resendReady(state)
  const leftMs = resendLeftMs(state)
  const look = cn('flex h-full items-center rounded-sm text-ink-1 transition-colors disabled:text-ink-4', focusRing)
  return (
    <div className={cn('flex items-center justify-between type-secondary', isLarge ? 'h-11' : 'h-5')}>
      <span className="text-ink-4 tabular-nums">{leftMs > 0 && timerText(leftMs)}</span>
      {isReady && resendKind(state) === 'messages' && state.smsUrl !== null ? (
        <a href={state.smsUrl} className={look} onClick={onResend}>
          {LABEL}
        </a>
      ) : (
        <button type="button" className={look} disabled={!isReady} onClick={onResend}>
          {LABEL}
        </button>
      )}
    </div>
  )
}
