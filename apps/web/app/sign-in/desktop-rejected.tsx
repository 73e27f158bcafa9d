/*
 * Renders the full-window page for a refused sign-in. The reason picks one row of a fixed table,
 * and that row supplies the message, the label of the main button and what the button does. The
 * page keeps no state: trying again is left to the caller through onRetry, and asking for access
 * leads to the website.
 */
import type { AuthRejectionReason } from '@zenqo/contracts/desktop/sign-in.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Logo } from '@zenqo/ui/icons/logo.tsx'
import { openWebsite } from '../window/website.ts'

interface RejectionCopy {
  message: string
  cta: string
  /**
   * With 'request-access' the main button opens the website and a second one leads back; with
   * 'retry' the main button itself calls onRetry and stands alone.
   */
  action: 'request-access' | 'retry'
}

/**
 * Split because the second part is emphasised. The first keeps its trailing space, since JSX drops
 * the line break between the two.
 */
const HEADING = ['Early ', 'access.']
const BACK = 'Back to sign in'
/**
 * Being a Record over the reasons, the table fails to compile when the contract gains a reason
 * without a row here.
 */
const COPY: Record<AuthRejectionReason, RejectionCopy> = {
  'not-invited': {
    message:
      'We don’t see an invite for that address yet. If you signed up with a different email, sign in with that one.',
    cta: 'Request early access',
    action: 'request-access',
  },
  'wrong-account': {
    message:
      'You’re on the list — but this isn’t the address your invite was sent to. Sign in with the email you signed up with.',
    cta: BACK,
    action: 'retry',
  },
  error: {
    message: 'We couldn’t check your invite just now. Try again in a moment.',
    cta: 'Try again',
    action: 'retry',
  },
}

const describeRejection = (reason: AuthRejectionReason): RejectionCopy => COPY[reason]

/** Explains why a sign-in was refused, and what the person can do. */
export default function DesktopRejected({ reason, onRetry }: { reason: AuthRejectionReason; onRetry: () => void }) {
  // For 'wrong-account' this gives the label "Back to sign in" and the action 'retry', hence one
  // button.
  const { message, cta, action } = describeRejection(reason)
  return (
    <div className="min-h-dvh bg-canvas bg-[radial-gradient(120%_80%_at_50%_115%,var(--brand-tint-2),transparent_70%)]">
      <header className="px-6 pt-12">
        <Logo wordmark wordmarkSize={21} />
      </header>
      <main className="mx-auto flex max-w-[520px] flex-col items-center px-6 pt-[14vh] text-center">
        <h1 className="type-display text-ink-1">
          {HEADING[0]}
          <em>{HEADING[1]}</em>
        </h1>
        <p role="status" className="mt-5 type-body text-balance text-ink-2">
          {message}
        </p>
        <div className="mt-9 flex gap-2.5">
          {action === 'request-access' ? (
            <>
              <Button size="lg" autoFocus onClick={() => openWebsite('/login')}>
                {cta}
              </Button>
              <Button size="lg" variant="secondary" onClick={onRetry}>
                {BACK}
              </Button>
            </>
          ) : (
            <Button size="lg" autoFocus onClick={onRetry}>
              {cta}
            </Button>
          )}
        </div>
      </main>
    </div>
  )
}
