/*
 * Gets the user to send the text that a code will answer. A phone shows a card with a link,
 * another screen a code to scan, and both carry the same smsUrl. The phone number below is itself
 * the button for changing it.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { isPhoneLike } from '../client.ts'
import type { PhoneFlow } from '../phone-flow/phone-flow.ts'
import type { PhoneSignInState } from '../phone-flow/phone-sign-in.ts'
import { prettyPhone } from '../phone-number/phone-number.ts'
import { ScanTile } from '../pieces/scan-tile.tsx'
import { Card } from './cards.tsx'
import { StepHeading, WIDE_BUTTON } from './frame.tsx'

const SCAN = 'Scan with your iPhone.'
const TEXT_CARD = { title: 'Text me from your iMessage.', body: "You'll receive an OTP.", action: 'Text Qiro' }

/** Has the user text the assistant: by the phone's camera, or on the phone itself by a link. */
export function TextStep({ state, flow }: { state: PhoneSignInState; flow: PhoneFlow }) {
  // Nothing can be opened or scanned without the link, so the number button is left out as well.
  if (state.smsUrl === null) return null
  // A phone needs both a coarse pointer and a width of at most 700px: a touch tablet 820px wide
  // gets the code to scan, and so does a 600px window used with a mouse. The check runs at each
  // render and doesn't itself react to resizing.
  return (
    <>
      {isPhoneLike() ? (
        <Card title={TEXT_CARD.title}>
          <p className="type-body text-ink-3">{TEXT_CARD.body}</p>
          <Button asChild className={WIDE_BUTTON}>
            <a href={state.smsUrl} onClick={flow.textOpened}>
              {TEXT_CARD.action}
            </a>
          </Button>
        </Card>
      ) : (
        <>
          <StepHeading>{SCAN}</StepHeading>
          <ScanTile smsUrl={state.smsUrl} className="size-60" />
        </>
      )}
      <button
        type="button"
        className={cn(
          'mt-5 self-start rounded-sm type-secondary text-ink-3 tabular-nums transition-colors hover:text-ink-1',
          focusRing,
        )}
        onClick={flow.change}
      >
        {prettyPhone(state.phone)}
      </button>
    </>
  )
}
